import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { Card } from '@/ui/list/Card';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

export function KeyboardShortcutsSheet({
  visible,
  onClose,
}: {
  visible: boolean;
  onClose: () => void;
}) {
  const styles = useStyles();
  const { t } = useTranslation();
  const shortcuts = [
    ['Esc', t('shortcut_back')],
    ['⌘/Ctrl + Enter', t('shortcut_send')],
    ['⌘/Ctrl + K', t('shortcut_switcher')],
    ['⌘/Ctrl + /', t('shortcut_help')],
    [t('shortcut_step_keys'), t('shortcut_step')],
    ['⌘/Ctrl + R', t('shortcut_refresh')],
    ['⌘/Ctrl + Shift + C', t('shortcut_copy')],
  ] as const;

  return (
    <BottomSheet isOpen={visible} onClose={onClose} title={t('shortcuts_title')} preferDialogOnWeb>
      <View role="list" style={styles.list}>
        {shortcuts.map(([keys, description]) => (
          <Card key={keys} role="listitem" style={styles.card}>
            <Text style={styles.keys}>{keys}</Text>
            <Text step="metadata" tone="secondary">
              {description}
            </Text>
          </Card>
        ))}
      </View>
    </BottomSheet>
  );
}

const useStyles = themedStyles((colors) => ({
  list: { gap: 8, paddingTop: 16 },
  card: { gap: 4, padding: 12, borderRadius: 12, backgroundColor: colors.surface },
  keys: { fontSize: 14, lineHeight: 19, fontWeight: '700' },
}));
