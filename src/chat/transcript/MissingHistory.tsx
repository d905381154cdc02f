import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { LoadState } from '@/ui/status/LoadState';
import { useAnnouncement } from '@/ui/status/useAnnouncement';
import { Text } from '@/ui/Text';
import { useModelState } from '@/ui/useModel';
import { whyEmpty } from './whyEmpty';

const EARLIER = { coming: 'chat_earlier_coming', away: 'chat_earlier_away' } as const;
const NOTICES = {
  away: { state: 'offline', text: 'chat_history_away', testID: 'chat-history-away' },
  forbidden: { state: 'forbidden', text: 'failure_forbidden', testID: 'chat-history-forbidden' },
  new: {
    state: 'empty',
    icon: 'chatbubble-ellipses-outline',
    text: 'chat_empty_hint',
    testID: 'chat-empty',
  },
} as const;

/**
 * Says why a conversation shows no messages. If only new messages are shown, a line above them says why
 * the earlier ones are missing.
 */
export function MissingHistory({ chat }: { chat: Chat }) {
  const { t } = useTranslation();
  const { messages, isLoading, isTyping, loadFailed } = useModelState(chat.transcript);
  const hasCards = useModelState(chat.queue, (queue) => queue.controllablePending.length > 0);
  const history = useModelState(chat.history);
  const reason = useModelState(chat.session, (facts) =>
    whyEmpty(facts, history, chat.session.accountId),
  );
  const isEmpty = messages.length === 0 && !isTyping;
  const isCut = !isEmpty && !loadFailed && history.lacksBeginning;
  const earlier = isCut && (reason === 'coming' || reason === 'away') ? t(EARLIER[reason]) : null;
  useAnnouncement(earlier);

  if (earlier) {
    return (
      <Text step="metadata" tone="secondary" centred style={styles.line} testID="chat-earlier">
        {earlier}
      </Text>
    );
  }
  if (!isEmpty || loadFailed || !reason) return null;
  if (reason === 'new' && (isLoading || hasCards)) return null;
  return (
    <View style={styles.layer}>
      {reason === 'coming' ? (
        <LoadState state="loading" testID="chat-history-coming" />
      ) : (
        <LoadState {...NOTICES[reason]} text={t(NOTICES[reason].text)} style={styles.notice} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  // If there is too little space above a keyboard, the notice is cut off.
  layer: { ...StyleSheet.absoluteFill, zIndex: 1, overflow: 'hidden', pointerEvents: 'none' },
  notice: { paddingVertical: 8 },
  line: { paddingHorizontal: 16, paddingTop: 12 },
});
