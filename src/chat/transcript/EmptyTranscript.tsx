import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { LoadState } from '@/ui/status/LoadState';
import { useModelState } from '@/ui/useModel';
import { whyEmpty } from './whyEmpty';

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
      {reason === 'coming' && <LoadState state="loading" testID="chat-history-coming" />}
      {reason === 'away' && (
        <LoadState
          state="offline"
          text={t('chat_history_away')}
          style={styles.notice}
          testID="chat-history-away"
        />
      )}
      {reason === 'forbidden' && (
        <LoadState
          state="forbidden"
          text={t('failure_forbidden')}
          style={styles.notice}
          testID="chat-history-forbidden"
        />
      )}
      {reason === 'new' && (
        <LoadState
          state="empty"
          icon="chatbubble-ellipses-outline"
          text={t('chat_empty_hint')}
          style={styles.notice}
          testID="chat-empty"
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  // Above a keyboard there may be less room than it needs.
  layer: { ...StyleSheet.absoluteFill, zIndex: 1, overflow: 'hidden', pointerEvents: 'none' },
  notice: { paddingVertical: 8 },
});
