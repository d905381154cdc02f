import { createStore } from 'zustand/vanilla';
import type { ChatSession } from '@/chat/session/chatSession';
import { reasonText } from '@/chat/session/obstacle';
import type { PlainMessageKey } from '@/i18n/keys';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import { endAll, whenever } from '@/model/screen/whenever';
import { useChatStore } from '@/model/stores/chatStore';
import { requestChatAbort } from '@/sync/outbound/durableSend';
import { mutateActiveChatSession } from '@/sync/outbound/mutateActiveChatSession';

/** An answer that takes longer is ignored. By then the run on screen may belong to another message. */
const ANSWER_WAIT_MS = 8000;
const SPINNER_MS = 10_000;

/**
 * The stop button. It spins until the run has ended. If the run can't be stopped, the person is told
 * why and can press the button again.
 */
export function createAgentStop(chat: ChatSession, showError: (text: PlainMessageKey) => void) {
  const { sessionId } = chat;
  const store = createStore(() => ({ isStopping: false }));
  const presses = currentOnly();
  let spinner: ReturnType<typeof setTimeout> | undefined;
  let end = () => {};

  function stopSpinning(): void {
    clearTimeout(spinner);
    if (store.getState().isStopping) store.setState({ isStopping: false });
  }

  function giveUp(): void {
    if (!store.getState().isStopping) return;
    stopSpinning();
    showError(reasonText(chat.getState().obstacle, 'agent_task_stop_failed'));
  }

  return {
    ...readable(store),

    async handleAbort(): Promise<void> {
      if (store.getState().isStopping) return;
      store.setState({ isStopping: true });
      const identity = chat.identity();
      if (!identity || chat.getState().obstacle) return giveUp();
      const isCurrent = presses.begin();
      spinner = setTimeout(giveUp, SPINNER_MS);
      const { agentType, workDir, session } = chat.getState();
      const agentSessionId = session?.agentSessionId ?? null;
      const params = { ...identity, sessionId, agentType, agentSessionId, workDir };
      const askedAt = performance.now();
      try {
        await requestChatAbort((frame) => chat.change((send) => send(frame), 'repeatable'), params);
      } catch {
        if (isCurrent()) giveUp();
        return;
      }
      if (performance.now() - askedAt > ANSWER_WAIT_MS) return;
      mutateActiveChatSession(sessionId, (conversation) => conversation.clearPendingRun());
    },

    start(): void {
      end = endAll(
        stopSpinning,
        whenever(
          [useChatStore],
          // `runId` is watched too: `isTyping` stays true when the agent goes straight on to the next
          // message.
          () => [useChatStore.getState().isTyping, chat.getState().session?.activity?.runId],
          stopSpinning,
        ),
        // Gives up if the connection or the machine is lost before the machine has answered the press.
        whenever([chat], () => [chat.getState().obstacle], giveUp),
      );
    },
    stop: () => end(),
  };
}
