import { View } from 'react-native';
import { shortcutTexts } from '@/shell/shortcuts/shortcutTexts';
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
  return (
    <BottomSheet isOpen={visible} onClose={onClose} title={shortcutTexts.title} preferDialogOnWeb>
      <View role="list" style={styles.list}>
        {shortcutTexts.rows.map(({ keys, description }) => (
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
