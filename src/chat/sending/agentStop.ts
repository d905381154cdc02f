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

/** A later answer may find the run of another message on screen. */
const ANSWER_WAIT_MS = 8000;
const SPINNER_MS = 10_000;

/**
 * The stop button. It spins until the run has ended. Whoever presses it in vain hears why, and can
 * press it again.
 */
export function createAgentStop(chat: ChatSession, tell: (text: PlainMessageKey) => void) {
  const { sessionId } = chat;
  const store = createStore(() => ({ isStopping: false }));
  const presses = currentOnly();
  let spinner: ReturnType<typeof setTimeout> | undefined;
  let end = () => {};

  function rest(): void {
    clearTimeout(spinner);
    if (store.getState().isStopping) store.setState({ isStopping: false });
  }

  function giveUp(): void {
    if (!store.getState().isStopping) return;
    rest();
    tell(reasonText(chat.getState().obstacle, 'agent_task_stop_failed'));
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
        await requestChatAbort(chat.send, params);
      } catch {
        if (isCurrent()) giveUp();
        return;
      }
      if (performance.now() - askedAt > ANSWER_WAIT_MS) return;
      mutateActiveChatSession(sessionId, (conversation) => conversation.clearPendingRun());
    },

    start(): void {
      end = endAll(
        rest,
        whenever(
          [useChatStore],
          // The next message of the queue may be taken up without a pause in between.
          () => [useChatStore.getState().isTyping, chat.getState().session?.activity?.runId],
          rest,
        ),
        // The machine went away between the press and its answer.
        whenever([chat], () => [chat.getState().obstacle], giveUp),
      );
    },
    stop: () => end(),
  };
}
