import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { LoadState } from '@/ui/status/LoadState';
import { useModelState } from '@/ui/useModel';
import { whyEmpty } from './whyEmpty';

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

/** Stands in a conversation without messages: they are to come, or there are none yet. */
export function EmptyTranscript({ chat }: { chat: Chat }) {
  const { t } = useTranslation();
  const { messages, isLoading, isTyping, loadFailed } = useModelState(chat.transcript);
  const hasCards = useModelState(chat.queue, (queue) => queue.controllablePending.length > 0);
  const history = useModelState(chat.history);
  const reason = useModelState(chat.session, (facts) =>
    whyEmpty(facts, history, chat.session.accountId),
  );
  if (messages.length > 0 || isTyping || loadFailed || !reason) return null;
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
  // Above a keyboard there may be less room than it needs.
  layer: { ...StyleSheet.absoluteFill, zIndex: 1, overflow: 'hidden', pointerEvents: 'none' },
  notice: { paddingVertical: 8 },
});
