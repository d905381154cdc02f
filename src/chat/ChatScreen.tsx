import { useLocalSearchParams, useRouter } from 'expo-router';
import { type ReactNode, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Keyboard, type TextInput } from 'react-native';
import type { ChatWebViewHandle } from '@/chat-page/chatWebViewProps';
import type { ChatScrollPosition } from '@/storage/documents/scrollPositions';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Toast, useToast } from '@/ui/status/Toast';
import { useModelState } from '@/ui/useModel';
import { ChatComposerBlock } from './ChatComposerBlock';
import { ChatScreenColumn } from './ChatScreenColumn';
import { ChatSheets, type WorkspaceAgent } from './ChatSheets';
import { goOnAtEnd } from './composer/field/showEndOfText';
import { ChatFileDrawer } from './files/ChatFileDrawer';
import { useChatPreviewActions } from './files/useChatPreviewActions';
import { ChatHeader } from './header/ChatHeader';
import { useChatLinks } from './links/useChatLinks';
import { useInstallPrompt } from './links/useInstallPrompt';
import { ReadOnlyBar } from './notices/ReadOnlyBar';
import type { ChatWorkspace } from './session/chatSessionContext';
import { SessionUnavailable } from './session/SessionUnavailable';
import { useChat } from './useChat';

/** Only a room's workspace passes these props. The route passes none. */
export interface ChatScreenProps extends ChatWorkspace, WorkspaceAgent {
  sessionIdOverride?: string;
  /** Where the conversation opens, instead of at its stored position. Null: at the newest message. */
  workspaceInitialScrollPosition?: ChatScrollPosition | null;
  onWorkspaceScrollPositionChange?(position: ChatScrollPosition): void;
  /** Whether a surrounding screen already keeps the chat clear of the top edge and of the keyboard. */
  embedded?: boolean;
  hideHeader?: boolean;
  /** Shown in place of the conversation, above the person's unsent text. */
  workspaceNotice?: ReactNode;
}

/** The conversation with one agent in one project on one machine. */
export function ChatScreen(props: ChatScreenProps) {
  const route = useLocalSearchParams<{ sessionId?: string }>();
  const sessionId = props.sessionIdOverride || route.sessionId || '';
  // Each session gets a screen and a conversation page of its own.
  return <SessionChat key={sessionId} {...props} sessionId={sessionId} />;
}

function SessionChat({ sessionId, ...props }: ChatScreenProps & { sessionId: string }) {
  const { t, i18n } = useTranslation();
  const router = useRouter();
  const goBack = useGoBack();
  const { toast, showToast, hideToast } = useToast();
  const chatWebViewRef = useRef<ChatWebViewHandle>(null);
  const textInputRef = useRef<TextInput>(null);

  const chat = useChat(sessionId, props, {
    language: i18n.language,
    showToast,
    focusInput: () => goOnAtEnd(textInputRef),
    clearInput() {
      textInputRef.current?.clear();
      Keyboard.dismiss();
    },
    scrollToBottom: () => chatWebViewRef.current?.scrollToBottom(),
    onScrollPositionChange: props.onWorkspaceScrollPositionChange,
    onDeleted: () => router.dismissTo('/(main)'),
  });
  const facts = useModelState(chat);
  const { title, hasTitle, readOnly, sessionState, obstacle } = facts;
  const deleting = useModelState(chat.sessionActions, (actions) => actions.deleting);
  const previews = useChatPreviewActions(chat, { chatWebViewRef, showToast });
  const links = useChatLinks(chat, showToast);
  useInstallPrompt(chat, !props.embedded);

  const header = !props.hideHeader && (
    <ChatHeader
      sessionId={sessionId}
      title={title}
      hasTitle={hasTitle}
      obstacle={obstacle}
      deleting={deleting}
      goBack={goBack}
      onOpenTop={() => chatWebViewRef.current?.scrollToTop()}
      onOpenDetails={facts.session && chat.sessionActions.openDetails}
    />
  );
  const agent = props.workspaceAgentName || facts.linkedRoomBinding?.agentDisplayName || title;
  const composer = readOnly ? (
    <ReadOnlyBar chat={chat} />
  ) : (
    <ChatComposerBlock
      chat={chat}
      textInputRef={textInputRef}
      showToast={showToast}
      onPreviewUpload={previews.openUploadPreview}
      placeholder={
        props.workspaceRoomId && agent
          ? t('room_workspace_agent_placeholder', { agent })
          : undefined
      }
    />
  );
  const toastView = (
    <Toast visible={!!toast} message={toast?.message ?? ''} type={toast?.type} onHide={hideToast} />
  );
  const isAbsent = (sessionState === 'missing' || sessionState === 'failed') && !deleting;
  const isUnavailable = isAbsent || !!props.workspaceNotice;

  return (
    <Screen
      edges={props.embedded ? [] : ['top', 'left', 'right']}
      avoidsKeyboard={!props.embedded}
      testID="chat-screen"
    >
      {isUnavailable ? (
        <SessionUnavailable
          chat={chat}
          onBack={props.hideHeader ? undefined : goBack}
          notice={props.workspaceNotice}
        />
      ) : (
        <ChatScreenColumn
          chat={chat}
          chatWebViewRef={chatWebViewRef}
          header={header}
          composer={composer}
          toast={toast}
          onToastHide={hideToast}
          {...links}
          onOpenAttachmentPreview={previews.openAttachmentPreview}
          onSaveImage={previews.handleSaveImage}
          initialScrollPosition={props.workspaceInitialScrollPosition}
        />
      )}
      <ChatSheets chat={chat} workspace={props} />
      {isUnavailable ? toastView : <ChatFileDrawer chat={chat}>{toastView}</ChatFileDrawer>}
    </Screen>
  );
}
