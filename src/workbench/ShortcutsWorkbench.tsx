import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { KeyboardShortcutsSheet } from '@/shell/shortcuts/KeyboardShortcutsSheet';
import { QuickSwitcherSheet } from '@/shell/shortcuts/QuickSwitcherSheet';
import { AccessibleButton } from '@/ui/AccessibleButton';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

const sheets = ['quick-switcher', 'keyboard-shortcuts'] as const;

/** Opens the sheets that otherwise only a desktop's keyboard opens. */
export function ShortcutsWorkbench() {
  const { colors } = useTheme();
  const [shown, show] = useState<(typeof sheets)[number] | null>(null);
  const close = () => show(null);
  return (
    <View style={styles.page}>
      {sheets.map((name) => (
        <AccessibleButton key={name} testID={name} onPress={() => show(name)}>
          <Text style={[mobileTypography.body, { color: colors.brand }]}>{name}</Text>
        </AccessibleButton>
      ))}
      <QuickSwitcherSheet visible={shown === 'quick-switcher'} onClose={close} />
      <KeyboardShortcutsSheet visible={shown === 'keyboard-shortcuts'} onClose={close} />
    </View>
  );
}

const styles = StyleSheet.create({ page: { padding: 16, gap: 16 } });
