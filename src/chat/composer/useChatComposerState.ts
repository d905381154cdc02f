import type { Chat } from '@/chat/chat';
import { isStuck } from '@/chat/uploads/uploadTask';
import { useSettled } from '@/ui/time/useSettled';
import { useModelState } from '@/ui/useModel';
import { shouldDisableChatVoiceInput } from './composerButtonRules';
import { hasSendableComposerContent } from './composerText';

/** Everything that a chat's composer shows. It changes with every key press. */
export function useChatComposerState(chat: Chat) {
  const { text } = useModelState(chat.draft);
  const returnNotice = useModelState(chat.draft.returnNotice);
  const { uploadTasks } = useModelState(chat.uploads);
  const choices = useModelState(chat.uploads.choices);
  const { isStopping } = useModelState(chat.agentStop);
  const isUnderWay = useModelState(chat.sender, (sender) => sender.isSending);
  const awaitsWords = useModelState(chat.voice, (voice) => voice.isSending);
  const isTyping = useModelState(chat.transcript, (shown) => shown.isTyping);
  const mayBeAtWork = useModelState(chat.transcript, () => chat.sender.mayBeAtWork());
  // When the run ends, "Send" appears in the place of "Stop". A press right afterwards was meant for "Stop".
  const isSettled = useSettled(mayBeAtWork, true);
  const { canManage, session, readOnly, machineOffline, relayState } = useModelState(chat);
  const voiceDisabled = shouldDisableChatVoiceInput({
    machineOffline,
    relayState,
    sessionId: chat.session.sessionId,
    readOnlySession: readOnly,
  });
  const hasFailedUpload = uploadTasks.some(isStuck);
  const fileCount = uploadTasks.length + choices.length;
  const canSend =
    canManage &&
    !hasFailedUpload &&
    !mayBeAtWork &&
    (isTyping || isSettled) &&
    hasSendableComposerContent(text, fileCount);
  return {
    uploadTasks,
    choices,
    hasFailedUpload,
    isTyping,
    isStopping,
    voiceDisabled,
    canSend,
    // The next message can be sent while the last one is still under way.
    isSending: awaitsWords || (isUnderWay && !canSend),
    input: text,
    returnNotice: hasFailedUpload ? 'composer_upload_failed' : returnNotice,
    canStop: session?.activity?.canStop,
  };
}
