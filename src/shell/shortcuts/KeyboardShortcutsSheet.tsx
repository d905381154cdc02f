import { StyleSheet, Text, View } from 'react-native';
import { shortcutTexts } from '@/shell/shortcuts/shortcutTexts';
import { BottomSheet } from '@/ui/BottomSheet';
import { useTheme } from '@/ui/theme';
import { mobileTypography } from '@/ui/typography';

export function KeyboardShortcutsSheet({
  visible,
  onClose,
}: {
  visible: boolean;
  onClose: () => void;
}) {
  const { colors } = useTheme();
  return (
    <BottomSheet isOpen={visible} onClose={onClose} title={shortcutTexts.title} preferDialogOnWeb>
      <View role="list" style={styles.list}>
        {shortcutTexts.rows.map(({ keys, description }) => (
          <View
            key={keys}
            role="listitem"
            style={[styles.card, { backgroundColor: colors.surface, borderColor: colors.border }]}
          >
            <Text style={[styles.keys, { color: colors.text }]}>{keys}</Text>
            <Text style={[mobileTypography.metadata, { color: colors.textSecondary }]}>
              {description}
            </Text>
          </View>
        ))}
      </View>
    </BottomSheet>
  );
}

const styles = StyleSheet.create({
  list: { gap: 8, paddingTop: 16 },
  card: { gap: 4, padding: 12, borderRadius: 12, borderWidth: StyleSheet.hairlineWidth },
  keys: { fontSize: 14, lineHeight: 19, fontWeight: '700' },
});
