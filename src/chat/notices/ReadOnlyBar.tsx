import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { Chat } from '@/chat/chat';
import { desktopChatFoot } from '@/ui/desktop/workspaceMetrics';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';
import { chatWidth } from './chatWidth';
import { UnsentWords } from './UnsentWords';

/** Shown in place of the composer in somebody else's conversation. */
export function ReadOnlyBar({ chat, desktop }: { chat: Chat; desktop?: boolean }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const ownerName = useModelState(chat, (facts) => facts.ownerName);
  const draft = useModelState(chat.draft, ({ text }) => text);
  const { controllablePending: cards, localPendingIds } = useModelState(chat.queue);
  const waiting = cards.filter(({ id }) => localPendingIds.has(id)).map(({ fullText }) => fullText);
  const { bottom } = useSafeAreaInsets();
  if (!ownerName) return null;
  return (
    <View style={[styles.place, desktop && desktopChatFoot, { paddingBottom: bottom || 12 }]}>
      <UnsentWords text={[...waiting, draft].filter(Boolean).join('\n\n')} />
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
  place: { ...chatWidth, flexShrink: 1, gap: 8, paddingHorizontal: 12, paddingTop: 8 },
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
