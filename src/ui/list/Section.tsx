import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Text } from '@/ui/Text';
import { Card } from './Card';

interface Props {
  title?: string;
  /** Explains the rows, below them. */
  note?: string;
  /** Styles the card that holds the rows. */
  style?: StyleProp<ViewStyle>;
  testID?: string;
  children: ReactNode;
}

/** A group of rows. */
export function Section({ title, note, style, testID, children }: Props) {
  return (
    <View style={styles.section} testID={testID}>
      {title ? (
        <Text role="heading" step="metadata" tone="secondary" style={styles.words}>
          {title}
        </Text>
      ) : null}
      <Card style={[styles.card, style]}>
        <View style={styles.rows}>{children}</View>
      </Card>
      {note ? (
        <Text step="metadata" tone="secondary" style={styles.words}>
          {note}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  section: { gap: 8 },
  words: { paddingHorizontal: 16 },
  card: { padding: 0, overflow: 'hidden' },
  // Every row draws a line above itself; that of whichever comes first is cut off here.
  rows: { marginTop: -StyleSheet.hairlineWidth },
});
