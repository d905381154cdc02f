import { type Ref, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { ChatWebView } from '@/chat-page/ChatWebView';
import type { ChatWebViewHandle, ChatWebViewProps } from '@/chat-page/chatWebViewProps';
import { alert } from '@/platform/dialogs';
import { LoadState } from '@/ui/status/LoadState';
import { useTheme } from '@/ui/theme/theme';
import { useModelState } from '@/ui/useModel';
import { MissingHistory } from './MissingHistory';
import { showPicture } from './showPicture';

export interface ChatTranscriptViewProps
  extends Pick<
    ChatWebViewProps,
    | 'initialScrollPosition'
    | 'onSessionPress'
    | 'onLinkPress'
    | 'onEditQueued'
    | 'onDeleteQueued'
    | 'desktop'
  > {
  chat: Chat;
  chatWebViewRef: Ref<ChatWebViewHandle>;
  onOpenAttachmentPreview?(path: string, imagePaths?: string[]): void;
  onSaveImage?(path: string): void;
}

/** The page with the conversation. It subscribes to its own models, so typing never redraws it. */
export function ChatTranscriptView(props: ChatTranscriptViewProps) {
  const { chat, chatWebViewRef, onOpenAttachmentPreview, onSaveImage, ...page } = props;
  const { t } = useTranslation();
  const { colors, isDark } = useTheme();
  const shown = useModelState(chat.transcript);
  const { loadingOlder } = useModelState(chat.history);
  const { pendingPresentationToken } = useModelState(chat.history.readMark);
  const userName = useModelState(chat.session, (facts) => facts.userName);
  const agentName = useModelState(chat.session, (facts) => facts.agentName);
  const toolCalls = useModelState(chat.session, ({ session }) => session?.activity?.toolCallCount);
  const storedPosition = useMemo(() => chat.scroll.storedPosition(), [chat]);
  const { initialScrollPosition = storedPosition } = page;
  const { isLoading, messages, runPhase, runId, loadFailed } = shown;

  const offerImageOptions = (path: string) =>
    alert(t('image_options'), undefined, [
      { text: t('save_image'), onPress: () => onSaveImage?.(path) },
      { text: t('view_image'), onPress: () => onOpenAttachmentPreview?.(path) },
      { text: t('cancel'), style: 'cancel' },
    ]);

  return (
    <>
      {loadFailed && (
        <View style={styles.failure}>
          <LoadState
            compact
            state="failed"
            text={t('chat_history_failed')}
            onRetry={chat.history.reload}
            testID="chat-history-failed"
          />
        </View>
      )}
      <MissingHistory chat={chat} />
      <ChatWebView
        {...page}
        messages={messages}
        runPhase={runPhase}
        runId={runId}
        isLoading={isLoading}
        userName={userName}
        agentName={agentName}
        loadingOlder={loadingOlder}
        colors={colors}
        isDark={isDark}
        initialScrollPosition={initialScrollPosition}
        ref={chatWebViewRef}
        activeToolCallCount={toolCalls}
        presentationToken={pendingPresentationToken}
        onMessagesPresented={chat.history.readMark.acknowledge}
        onScrollState={chat.scroll.report}
        onResend={chat.actions.handleResendPress}
        onToolDetailRequest={chat.toolDetails.handleToolDetailRequest}
        onResourcePress={onOpenAttachmentPreview}
        onImageLongPress={offerImageOptions}
        onAttachmentPreviewRequest={(request, show) => showPicture(chat, request, show)}
      />
    </>
  );
}

const styles = StyleSheet.create({
  failure: { padding: 16 },
});
