import type { Chat } from '@/chat/chat';
import { shouldDisableChatVoiceInput } from '@/sync/outbound/chatSendRules';
import { useModelState } from '@/ui/useModel';
import { hasSendableComposerContent } from './composerText';

/** All that a chat's composer goes by. It changes with every key press. */
export function useChatComposerState(chat: Chat) {
  const { text } = useModelState(chat.draft);
  const { uploadTasks, isUploading } = useModelState(chat.uploads);
  const { isStopping } = useModelState(chat.agentStop);
  const isSending = useModelState(chat.sender, (sender) => sender.isSending);
  const isTyping = useModelState(chat.transcript, (shown) => shown.isTyping);
  const { canManage, session, readOnly, machineOffline, relayState } = useModelState(chat);
  const voiceDisabled = shouldDisableChatVoiceInput({
    ...{ machineOffline, relayState, isSending },
    sessionId: chat.session.sessionId,
    readOnlySession: readOnly,
  });
  return {
    ...{ uploadTasks, isUploading, isTyping, isSending, isStopping, voiceDisabled },
    input: text,
    canSend: canManage && !isUploading && hasSendableComposerContent(text, uploadTasks.length),
    canStop: session?.activity?.canStop,
  };
}
