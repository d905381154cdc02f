import { type RefObject, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { type TextInput, View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { ComposerInputCard } from '@/chat/composer/ComposerInputCard';
import { COMPOSER_MAX_LENGTH } from '@/chat/composer/composerText';
import { resolveDesktopComposerKeyboardAction } from '@/chat/composer/desktop/composerRules';
import { QueuedEditBanner } from '@/chat/composer/QueuedEditBanner';
import { useChatComposerState } from '@/chat/composer/useChatComposerState';
import { useComposerField } from '@/chat/composer/useComposerField';
import { useConversationKeys } from '@/chat/composer/useConversationKeys';
import { useDictatedInput } from '@/chat/composer/useDictatedInput';
import { UploadStrip } from '@/chat/uploads/UploadStrip';
import type { ChatUploadSource, ChatUploadTask } from '@/chat/uploads/uploadTask';
import { DesktopChatContextControls } from '@/desktop/chat/contextControls/DesktopChatContextControls';
import { isWalkingByKey } from '@/desktop/window/navigation/keyWalk';
import { isFocusFree } from '@/platform/modal/focusLayers';
import { relayFeedback } from '@/sync/relay/status/relayFeedback';
import { desktopComposerMetrics } from '@/ui/desktop/desktopTokens';
import { desktopComposerArea } from '@/ui/desktop/workspaceMetrics';
import { useLatest } from '@/ui/useLatest';
import { useModelState } from '@/ui/useModel';
import { voiceDisabledReason } from './composerReasons';
import { DesktopComposerMenu } from './DesktopComposerMenu';
import { DesktopComposerPrimaryButton } from './DesktopComposerPrimaryButton';
import { DesktopComposerVoiceControl } from './DesktopComposerVoiceControl';
import { pastedFiles } from './pastedFiles';

interface Props {
  chat: Chat;
  textInputRef: RefObject<TextInput | null>;
  placeholder: string;
  /** False where the chat is one of two that may be meant. */
  takesFocus: boolean;
  /** Whoever has pressed something since the chat was opened may be at something else. */
  hasPressed(): boolean;
  onPreviewUpload(task: ChatUploadTask): void;
  showToast(message: string): void;
}

/** Where the next message is written. A key press draws this again, and nothing else. */
export function DesktopChatComposer({ chat, placeholder, onPreviewUpload, ...view }: Props) {
  const { textInputRef, showToast } = view;
  const { t } = useTranslation();
  const { uploads, queue, agentStop, draft, voice } = chat;
  const composer = useChatComposerState(chat);
  const dictated = useDictatedInput(voice, textInputRef);
  const isEditingQueued = useModelState(queue, (state) => state.editingQueueMessageId !== null);
  const voiceReason = useVoiceReason(chat, isEditingQueued);
  useComposerField(chat, textInputRef);
  useConversationKeys(textInputRef, voice);
  usePaste(textInputRef, (files) => {
    if (!chat.actions.refusesInput()) void uploads.addFiles(files);
  });
  useFocusOnOpening(chat, textInputRef, view);
  const send = () => void chat.actions.handleComposerSend();

  return (
    <View style={desktopComposerArea}>
      {isEditingQueued && <QueuedEditBanner onCancel={queue.handleCancelEditQueued} />}
      <UploadStrip
        uploadTasks={composer.uploadTasks}
        onCancelUpload={uploads.cancelUpload}
        onPreviewUpload={onPreviewUpload}
      />
      <ComposerInputCard
        desktop
        inputRef={textInputRef}
        inputStyle={desktopComposerMetrics.input}
        value={composer.input}
        // Whatever the field reports was typed: it has no replays that would have to be told apart.
        onChangeText={dictated.isReadOnly ? undefined : draft.type}
        onFocus={dictated.onFocus}
        onKeyPress={(event) => {
          const press = event.nativeEvent as unknown as KeyboardEvent;
          // A line break is the field's own.
          if (resolveDesktopComposerKeyboardAction(press) !== 'submit') return;
          event.preventDefault();
          if (composer.canSend) send();
        }}
        placeholder={placeholder}
        accessibilityLabel={placeholder}
        maxLength={COMPOSER_MAX_LENGTH}
        testID="chat-input"
        leftActions={
          <DesktopComposerMenu chat={chat} textInputRef={textInputRef} showToast={showToast} />
        }
        rightActions={
          <>
            <DesktopChatContextControls chat={chat} />
            <DesktopComposerVoiceControl
              {...dictated.control}
              disabled={composer.voiceDisabled || isEditingQueued}
              disabledReason={voiceReason && t(voiceReason)}
            />
            <DesktopComposerPrimaryButton
              {...composer}
              onSend={send}
              onAbort={agentStop.handleAbort}
            />
          </>
        }
      />
    </View>
  );
}

function useVoiceReason(chat: Chat, isEditingQueued: boolean) {
  const { machineOffline, relayState } = useModelState(chat);
  const { feedback } = useModelState(relayFeedback);
  return voiceDisabledReason({ isEditingQueued, machineOffline, relayState, feedback });
}

/** The field's own events do not tell of a paste. */
function usePaste(
  field: RefObject<TextInput | null>,
  addFiles: (files: ChatUploadSource[]) => void,
): void {
  const latest = useLatest(addFiles);
  useEffect(() => {
    const element = field.current as unknown as HTMLElement | null;
    function paste(event: ClipboardEvent): void {
      const files = pastedFiles(event.clipboardData);
      if (files.length === 0) return;
      event.preventDefault();
      latest()(files);
    }
    element?.addEventListener('paste', paste);
    return () => element?.removeEventListener('paste', paste);
  }, [field, latest]);
}

/**
 * Whoever opens a chat can write at once, unless J and K lead past it. Coming back from another page
 * the focus may have a place already.
 */
function useFocusOnOpening(
  chat: Chat,
  field: RefObject<TextInput | null>,
  { takesFocus, hasPressed }: Pick<Props, 'takesFocus' | 'hasPressed'>,
): void {
  const isPresented = useModelState(chat.history, (history) => history.isPresented);
  const wasPresented = useRef(false);
  useEffect(() => {
    if (!takesFocus || !isPresented) return;
    const isBack = wasPresented.current;
    wasPresented.current = true;
    if (isWalkingByKey()) return;
    const timer = setTimeout(() => {
      if (document.querySelector('[aria-modal=true]')) return;
      if (isFocusFree() || (!isBack && !hasPressed())) field.current?.focus();
    });
    return () => clearTimeout(timer);
  }, [field, isPresented, takesFocus, hasPressed]);
}
