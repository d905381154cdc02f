import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { desktopChatFoot } from '@/ui/desktop/workspaceMetrics';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { chatWidth } from './chatWidth';

/** Stands in the composer's place in somebody else's conversation. */
export function ReadOnlyBar({ ownerName, desktop }: { ownerName: string; desktop?: boolean }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { bottom } = useSafeAreaInsets();
  if (!ownerName) return null;
  return (
    <View style={[styles.place, desktop && desktopChatFoot, { paddingBottom: bottom || 12 }]}>
      <View style={styles.bar} testID="chat-readonly-bar">
        <Icon name="eye-outline" size={18} tone="secondary" />
        <Text step="secondary" tone="secondary" style={styles.text}>
          {t('session_readonly_notice', { name: ownerName })}
        </Text>
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  place: { ...chatWidth, paddingHorizontal: 12, paddingTop: 8 },
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 14,
    paddingVertical: 12,
    borderRadius: 16,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.groupedSeparator,
    backgroundColor: colors.surface,
  },
  text: { flex: 1 },
}));
