import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

/** A bar above a file. It says how the file is shown. */
export function PreviewToolbar({ label, children }: { label: string; children?: ReactNode }) {
  const styles = useStyles();
  return (
    <View style={styles.bar}>
      <Text step="metadata" tone="secondary" style={styles.label}>
        {label}
      </Text>
      {children}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  bar: {
    minHeight: 32,
    flexDirection: 'row',
    alignItems: 'center',
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
  label: { flex: 1, paddingHorizontal: 16, paddingVertical: 6 },
}));
