/*
 * Gives the gallery its common layout and a few sample values. An Exhibit puts a small heading
 * above its children, which are usually grouped by a Shelf, in a row that wraps, or by a Stack, in
 * a column.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '@/ui/input/Button';
import { Text } from '@/ui/Text';

export const longTitle = 'A title that is far too long for the space between the two slots';
/**
 * For controls that need a handler, or look different with one, when the press itself should have
 * no effect.
 */
export const nothing = () => {};

/** A titled part of the gallery. */
export function Exhibit({ title, children }: { title: string; children: ReactNode }) {
  return (
    <View style={styles.exhibit}>
      <Text step="metadata" tone="muted" style={styles.heading}>
        {title}
      </Text>
      {children}
    </View>
  );
}

/** Small things side by side. */
export function Shelf({ children }: { children: ReactNode }) {
  return <View style={styles.shelf}>{children}</View>;
}

/** Wide things below one another. */
export function Stack({ children }: { children: ReactNode }) {
  return <View style={styles.stack}>{children}</View>;
}

export function Action({ label, onPress }: { label: string; onPress: () => void }) {
  return <Button pill tone="secondary" label={label} onPress={onPress} />;
}

/**
 * The exhibit has no side padding of its own, so headers and lists can use the full width.
 * Heading, shelf and stack each bring 16, which adds up when one is put inside a padded view.
 */
const styles = StyleSheet.create({
  exhibit: { gap: 8 },
  heading: { paddingHorizontal: 16 },
  shelf: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
  },
  stack: { gap: 16, paddingHorizontal: 16 },
});
