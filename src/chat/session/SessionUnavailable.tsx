import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { Chat } from '@/chat/chat';
import { chatWidth } from '@/chat/notices/chatWidth';
import { UnsentWords } from '@/chat/notices/UnsentWords';
import { WaitingMessages } from '@/chat/queue/WaitingMessages';
import { desktopChatFoot } from '@/ui/desktop/workspaceMetrics';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { RecordGone } from '@/ui/frame/RecordGone';
import { Button } from '@/ui/input/Button';
import { LoadState } from '@/ui/status/LoadState';
import { useModelState } from '@/ui/useModel';

interface Props {
  chat: Chat;
  /** Called by the header. If undefined, there is no header. */
  onBack?: () => void;
  /** Called by a button in the notice, for a chat without a header. */
  onLeave?: () => void;
  desktop?: boolean;
  /** Shown instead of the usual reasons. */
  notice?: ReactNode;
}

/** Shown in place of a conversation that can't be continued, or that this device does not have. */
export function SessionUnavailable({ chat, onBack, onLeave, desktop, notice }: Props) {
  const { t } = useTranslation();
  const { sessionState, absenceText } = useModelState(chat);
  const draft = useModelState(chat.draft, ({ text }) => text);
  const unanswered = useModelState(chat.sender.unansweredText);
  const words = [unanswered, draft].filter(Boolean).join('\n\n');
  const { bottom } = useSafeAreaInsets();
  // If both functions are missing, the chat is embedded in another screen. `RecordGone` is then left out,
  // because the page's address belongs to the surrounding screen, which still exists.
  const isAddressed = !!(onBack || onLeave);
  return (
    <>
      {onBack && <AppPageHeader title={t('chat')} onBack={onBack} />}
      {notice ? (
        notice
      ) : sessionState === 'failed' ? (
        <LoadState
          state="offline"
          text={t(absenceText)}
          onRetry={chat.session.reload}
          testID="chat-unreachable"
        />
      ) : (
        <>
          {isAddressed && <RecordGone />}
          <LoadState
            state="empty"
            icon="chatbubble-outline"
            title={t('chat_not_found')}
            text={t(absenceText)}
            testID="chat-not-found"
          >
            {onLeave && (
              <Button
                pill
                tone="secondary"
                label={t('back')}
                onPress={onLeave}
                testID="chat-leave"
              />
            )}
          </LoadState>
        </>
      )}
      {/* Unsent messages and texts are stored nowhere else, so they are still shown. */}
      <ScrollView style={styles.unsent}>
        <WaitingMessages chat={chat} desktop={desktop} />
        <View style={[styles.words, desktop && desktopChatFoot, { paddingBottom: bottom || 12 }]}>
          <UnsentWords text={words} />
        </View>
      </ScrollView>
    </>
  );
}

const styles = StyleSheet.create({
  unsent: { flexGrow: 0 },
  words: { ...chatWidth, paddingHorizontal: 12, paddingTop: 8 },
});
