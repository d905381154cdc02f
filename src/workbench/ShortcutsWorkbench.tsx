/*
 * Shows a button for each of two sheets and opens the sheet whose button is pressed. One state
 * value names the open sheet, or is null, so the two are never visible together.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { KeyboardShortcutsSheet } from '@/shell/shortcuts/KeyboardShortcutsSheet';
import { QuickSwitcherSheet } from '@/shell/shortcuts/QuickSwitcherSheet';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Text } from '@/ui/Text';

/**
 * Source of the state's type, the labels and the test IDs. A name added here gets a button at
 * once, but also needs a sheet below that compares itself with it.
 */
const sheets = ['quick-switcher', 'keyboard-shortcuts'] as const;

/** Opens the sheets that otherwise need a desktop's keyboard. */
export function ShortcutsWorkbench() {
  const [shown, show] = useState<(typeof sheets)[number] | null>(null);
  const close = () => show(null);
  return (
    <View style={styles.page}>
      {sheets.map((name) => (
        <AccessibleButton key={name} testID={name} onPress={() => show(name)}>
          <Text tone="brand">{name}</Text>
        </AccessibleButton>
      ))}
      <QuickSwitcherSheet
        visible={shown === 'quick-switcher'}
        onClose={close}
        navigate={router.navigate}
      />
      <KeyboardShortcutsSheet visible={shown === 'keyboard-shortcuts'} onClose={close} />
    </View>
  );
}

const styles = StyleSheet.create({ page: { padding: 16, gap: 16 } });
