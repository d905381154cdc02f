import { router } from 'expo-router';
import { type ReactNode, use, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { TextInput } from 'react-native';
import { ChatScreenColumn } from '@/chat/ChatScreenColumn';
import { goOnAtEnd } from '@/chat/composer/field/showEndOfText';
import { useOpening } from '@/chat/composer/field/useFocusOnOpening';
import { useChatPreviewActions } from '@/chat/files/useChatPreviewActions';
import { openChatRoute, useChatLinks } from '@/chat/links/useChatLinks';
import { useInstallPrompt } from '@/chat/links/useInstallPrompt';
import { ReadOnlyBar } from '@/chat/notices/ReadOnlyBar';
import { WaitingMessages } from '@/chat/queue/WaitingMessages';
import { RoomWorkspaceActivityContext } from '@/chat/RoomWorkspaceActivityContext';
import type { ChatWorkspace } from '@/chat/session/chatSessionContext';
import { SessionUnavailable } from '@/chat/session/SessionUnavailable';
import { useChat } from '@/chat/useChat';
import type { ChatWebViewHandle } from '@/chat-page/chatWebViewProps';
import type { OpenWorker } from '@/desktop/window/navigation/openWorkers';
import type { Session } from '@/model/session/session';
import { isFocusFree } from '@/platform/modal/focusLayers';
import { followRoomLink } from '@/rooms/followRoomLink';
import { useDesktopContextMenu } from '@/ui/desktop/menu/useDesktopContextMenu';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { LoadState } from '@/ui/status/LoadState';
import { Toast, useToast } from '@/ui/status/Toast';
import { useModelState } from '@/ui/useModel';
import { useDictationInSight } from '@/voice/dictation/useDictationInSight';
import { DesktopChatComposer } from './composer/DesktopChatComposer';
import { useDroppedFiles } from './composer/useDroppedFiles';
import { desktopChatDataPort } from './desktopChatDataPort';
import { desktopChatPorts } from './desktopChatPorts';
import { DesktopChatFiles } from './files/DesktopChatFiles';
import { useFilesBeside } from './files/useFilesBeside';
import { DesktopChatMenu } from './header/DesktopChatMenu';
import { DesktopPersonalChatHeader } from './header/DesktopPersonalChatHeader';
import { DesktopChatWorkspace } from './layout/DesktopChatWorkspace';
import { SelectionCountContext } from './SelectionCountContext';
import { useDesktopChatShortcuts } from './useDesktopChatShortcuts';

/** Where a chat is shown: alone on its route, or inside a room's workspace. */
export interface ChatPlace extends ChatWorkspace {
  /** Set if the chat is part of another page. That page already leaves space at the top edge. */
  embedded?: boolean;
  hideHeader?: boolean;
  workspaceAgentName?: string;
  /** Shown in place of the conversation, above the person's unsent text. */
  workspaceNotice?: ReactNode;
}

interface Props extends ChatPlace {
  sessionId: string;
  /** Without this callback, a worker's chat opens on its own route. */
  onOpenWorkerSession?(worker: OpenWorker): void;
}

/** One chat, with its files beside it. */
export function DesktopChatContent({ sessionId, ...props }: Props) {
  const { embedded = false, hideHeader = false, workspaceNotice, onOpenWorkerSession } = props;
  const { t, i18n } = useTranslation();
  const { toast, showToast, hideToast } = useToast();
  const page = useRef<ChatWebViewHandle>(null);
  const textInputRef = useRef<TextInput>(null);
  const menu = useDesktopContextMenu();

  const chat = useChat(
    sessionId,
    props,
    {
      language: i18n.language,
      showToast,
      focusInput: () => goOnAtEnd(textInputRef),
      // Nothing to do: the field shows the draft, which is empty by now. The field keeps the focus for the
      // next message.
      clearInput() {},
      scrollToBottom: () => page.current?.scrollToBottom(),
      onDeleted: () => router.replace('/(main)'),
    },
    desktopChatPorts,
  );
  const facts = useModelState(chat);
  const { session, sessionState, title, hasTitle, readOnly, obstacle } = facts;
  const isPresented = useModelState(chat.history, (history) => history.isPresented);
  const selectionCount = use(SelectionCountContext);
  const opening = useOpening(isPresented ? selectionCount : null);
  const goBack = useGoBack();
  const deleting = useModelState(chat.sessionActions, (actions) => actions.deleting);
  useInstallPrompt(chat, !embedded);
  const isOpen = use(RoomWorkspaceActivityContext);
  useDictationInSight(chat.voice, { isOpen, isShown: isOpen }, showToast);

  const conversation = useDroppedFiles(chat);
  const files = useFilesBeside(chat);
  const previews = useChatPreviewActions(chat, {
    chatWebViewRef: page,
    showToast,
    onOpenSidePreview: files.open,
    selectedText: () => page.current?.selectedText() || document.getSelection()?.toString(),
  });
  useDesktopChatShortcuts(chat, previews.handleCopyCurrentMessage, showToast);
  const targets = useMemo(
    () => ({
      getSession: desktopChatDataPort.getSession,
      openWorker: onOpenWorkerSession
        ? ({ id, title }: Session) => onOpenWorkerSession({ id, title: title || id })
        : openChatRoute,
      onLinkPress: followRoomLink,
    }),
    [onOpenWorkerSession],
  );
  const links = useChatLinks(chat, showToast, targets);

  // In a room, the agent may just have got a new session. While that session loads, the chat stays visible,
  // because the person may be typing.
  const isAwaited = !!props.workspaceRoomId && sessionState === 'loading';
  if (workspaceNotice || (!session && !deleting && !isAwaited)) {
    return (
      <Screen edges={embedded ? [] : ['top']} testID="desktop-chat-unavailable">
        {sessionState === 'loading' && !workspaceNotice ? (
          <LoadState state="loading" testID="desktop-session-loading" />
        ) : (
          <SessionUnavailable
            desktop
            chat={chat}
            onLeave={embedded ? undefined : goBack}
            notice={workspaceNotice}
          />
        )}
      </Screen>
    );
  }
  const agent = props.workspaceAgentName || title;
  const composer = readOnly ? (
    <ReadOnlyBar desktop chat={chat} />
  ) : (
    <>
      <WaitingMessages desktop chat={chat} />
      <DesktopChatComposer
        chat={chat}
        textInputRef={textInputRef}
        showToast={showToast}
        opening={opening}
        placeholder={
          props.workspaceRoomId && agent
            ? t('room_workspace_agent_placeholder', { agent })
            : t('input_placeholder')
        }
        onPreviewUpload={previews.openUploadPreview}
      />
    </>
  );
  return (
    <Screen edges={embedded ? [] : ['top']} avoidsKeyboard={false} testID="desktop-chat">
      <DesktopChatWorkspace
        conversationRef={conversation}
        contextOpen={files.isOpen}
        closeContext={files.close}
        renderContext={(narrow, width) => (
          <>
            <DesktopChatFiles
              chat={chat}
              narrow={narrow}
              width={width}
              previewRequest={files.previewRequest}
              onClose={() => {
                files.close();
                // Waits, because in a narrow window the composer reappears only after the files have closed.
                // If another field has the focus, such as the composer of the room beside the chat, the
                // focus stays there.
                setTimeout(() => isFocusFree() && textInputRef.current?.focus());
              }}
            />
            {/* In a narrow window, the files cover the conversation and its toast. So the toast is shown
                above the files. */}
            {narrow && toast && <Toast visible {...toast} onHide={hideToast} />}
          </>
        )}
        conversation={
          <ChatScreenColumn
            desktop
            chat={chat}
            composer={composer}
            toast={toast}
            onToastHide={hideToast}
            {...links}
            chatWebViewRef={page}
            header={
              !hideHeader && (
                <DesktopPersonalChatHeader
                  title={title}
                  hasTitle={hasTitle}
                  obstacle={obstacle}
                  contextMenuBindings={menu.bindings}
                />
              )
            }
            onOpenAttachmentPreview={previews.openAttachmentPreview}
            onSaveImage={previews.handleSaveImage}
          />
        }
      />
      {!hideHeader && <DesktopChatMenu chat={chat} menu={menu} showToast={showToast} />}
    </Screen>
  );
}
