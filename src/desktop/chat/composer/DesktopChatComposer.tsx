/*
 * Joins the draft, uploads, queue and dictation of one chat in a single input card. Typed text
 * goes to `draft.type`, and the card shows `composer.input`. The submit key and the primary button
 * both end in `send`, which hands over to the chat's actions. The field's ref comes from the
 * caller and is shared by the hooks and the menu, so they all act on the same field. While a
 * queued message is edited, a banner is shown, the return notice is hidden and no dictation can
 * begin.
 */
import type { RefObject } from 'react';
import { useTranslation } from 'react-i18next';
import { type TextInput, View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { ComposerInputCard } from '@/chat/composer/ComposerInputCard';
import { COMPOSER_MAX_LENGTH } from '@/chat/composer/composerText';
import { resolveDesktopComposerKeyboardAction } from '@/chat/composer/desktop/composerRules';
import { useComposerField } from '@/chat/composer/field/useComposerField';
import { useConversationKeys } from '@/chat/composer/field/useConversationKeys';
import { useDictatedInput } from '@/chat/composer/field/useDictatedInput';
import { useFocusOnOpening } from '@/chat/composer/field/useFocusOnOpening';
import { QueuedEditBanner } from '@/chat/composer/QueuedEditBanner';
import { useChatComposerState } from '@/chat/composer/useChatComposerState';
import { UploadStrip } from '@/chat/uploads/UploadStrip';
import type { ChatUploadTask } from '@/chat/uploads/uploadTask';
import { DesktopChatContextControls } from '@/desktop/chat/contextControls/DesktopChatContextControls';
import { isSteppingByKey } from '@/desktop/window/navigation/steppingByKey';
import { usePastedFiles } from '@/files/panel/usePastedFiles';
import { relayFeedback } from '@/sync/relay/status/relayFeedback';
import { desktopComposerMetrics } from '@/ui/desktop/desktopTokens';
import { desktopComposerArea } from '@/ui/desktop/workspaceMetrics';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { useModelState } from '@/ui/useModel';
import { voiceDisabledReason } from './composerReasons';
import { DesktopComposerMenu } from './DesktopComposerMenu';
import { DesktopComposerPrimaryButton } from './DesktopComposerPrimaryButton';
import { DesktopComposerVoiceControl } from './DesktopComposerVoiceControl';
import { filesForChat } from './useDroppedFiles';

interface Props {
  chat: Chat;
  textInputRef: RefObject<TextInput | null>;
  /**
   * Also serves as the field's accessibility label, so it must make sense when read without the
   * rest of the screen.
   */
  placeholder: string;
  /** From `useOpening`. When it changes, the composer may take the cursor. */
  opening: number | null;
  onPreviewUpload(task: ChatUploadTask): void;
  showToast(message: string): void;
}

/**
 * The field and the toolbar for the next message. While the person types, only this component is drawn
 * again.
 */
export function DesktopChatComposer({ chat, placeholder, onPreviewUpload, ...view }: Props) {
  const { textInputRef, showToast } = view;
  const { t } = useTranslation();
  const { uploads, queue, agentStop, draft, voice } = chat;
  const composer = useChatComposerState(chat);
  // While `isReadOnly` is true, the card gets no `onChangeText`, so nothing typed reaches the
  // draft, and the error line for dictation may be shown.
  const dictated = useDictatedInput(voice, textInputRef);
  const isEditingQueued = useModelState(queue, (state) => state.editingQueueMessageId !== null);
  // This only words the button's label. Whether the button is disabled is decided separately, by
  // `composer.voiceDisabled` or `isEditingQueued`. Without a reason, a disabled button falls back
  // to its general label.
  const voiceReason = useVoiceReason(chat, isEditingQueued);
  useComposerField(chat, textInputRef);
  useConversationKeys(textInputRef, voice);
  // Pasted files take the same handlers as dropped ones, so they too are ignored while the chat
  // refuses input.
  usePastedFiles(textInputRef, filesForChat(chat));
  useFocusOnOpening(textInputRef, view.opening, isSteppingByKey);
  // Does not test `canSend` itself. The key handler tests it and the primary button is disabled
  // without it, so any new caller must do the same.
  const send = () => void chat.actions.handleComposerSend();

  return (
    <View style={desktopComposerArea}>
      {isEditingQueued && <QueuedEditBanner onCancel={queue.handleCancelEditQueued} />}
      <UploadStrip
        uploadTasks={composer.uploadTasks}
        onCancelUpload={uploads.cancelUpload}
        onPreviewUpload={onPreviewUpload}
      />
      <ErrorLine
        text={composer.returnNotice && !isEditingQueued && t(composer.returnNotice)}
        testID="chat-returned"
      />
      {dictated.isReadOnly && <ErrorLine text={dictated.trouble} testID="chat-voice-error" />}
      <ComposerInputCard
        desktop
        inputRef={textInputRef}
        inputStyle={desktopComposerMetrics.input}
        value={composer.input}
        // The text can go to the draft directly: a browser's field reports only what was typed. A phone's
        // field may also report a text that was already sent.
        onChangeText={dictated.isReadOnly ? undefined : draft.type}
        onFocus={dictated.onFocus}
        onKeyPress={(event) => {
          // React Native's type for this event knows only the key. In the browser it is the DOM
          // event, which also has `repeat` and the modifier keys.
          const press = event.nativeEvent as unknown as KeyboardEvent;
          // All other key presses, such as a line break, are left to the field.
          if (resolveDesktopComposerKeyboardAction(press) !== 'submit') return;
          // Comes before the test of `canSend`, so that the submit key never adds a line break,
          // even when there is nothing to send.
          event.preventDefault();
          // A key that is held down fires many events, but only the first has `repeat` false.
          // Holding it therefore sends one message, not several.
          if (composer.canSend && !press.repeat) send();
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

/**
 * Brings together two sources: the chat's own facts and the relay feedback shared by the whole
 * app. The first obstacle wins: with a queued edit and an offline machine, the result is
 * 'msg_editing_queued'. The feedback matters only if the machine is online and the relay is not
 * 'connected'.
 */
function useVoiceReason(chat: Chat, isEditingQueued: boolean) {
  const { machineOffline, relayState } = useModelState(chat);
  const { feedback } = useModelState(relayFeedback);
  return voiceDisabledReason({ isEditingQueued, machineOffline, relayState, feedback });
}
