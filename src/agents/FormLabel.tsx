import { StyleSheet } from 'react-native';
import { Text } from '@/ui/Text';

/** The label over a group of choices. A `Field` brings its own. */
export function FormLabel({ children }: { children: string }) {
  return (
    <Text step="metadata" tone="secondary" style={styles.label}>
      {children}
    </Text>
  );
}

const styles = StyleSheet.create({ label: { fontWeight: '500', paddingLeft: 2 } });
