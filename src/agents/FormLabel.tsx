import { StyleSheet } from 'react-native';
import { Text } from '@/ui/Text';

/** Over a group of choices, as a `Field` has its own. */
export function FormLabel({ children }: { children: string }) {
  return (
    <Text step="metadata" tone="secondary" style={styles.label}>
      {children}
    </Text>
  );
}

const styles = StyleSheet.create({ label: { fontWeight: '500', paddingLeft: 2 } });
