import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/ui/Text';

/** The title of a card with its icon buttons. */
export function RoomLinkSectionHeader({ title, children }: { title: string; children: ReactNode }) {
  return (
    <View style={styles.header}>
      <Text role="heading" step="sectionTitle" style={styles.title}>
        {title}
      </Text>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  // The buttons are larger than their icons and extend into the card's padding.
  header: { flexDirection: 'row', alignItems: 'center', marginTop: -8, marginRight: -10 },
  title: { flex: 1 },
});
