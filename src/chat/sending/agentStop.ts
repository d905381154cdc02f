import { createStore } from 'zustand/vanilla';
import type { ChatSession } from '@/chat/session/chatSession';
import { readable } from '@/model/screen/screenModel';
import { endAll, whenever } from '@/model/screen/whenever';
import { useChatStore } from '@/model/stores/chatStore';
import { requestChatAbort } from '@/sync/outbound/durableSend';
import { mutateActiveChatSession } from '@/sync/outbound/mutateActiveChatSession';

/** A later answer may find the run of another message on screen. */
const ANSWER_WAIT_MS = 8000;
const SPINNER_MS = 10_000;

/** The stop button. It spins until the run has ended; a failure only lets it be pressed again. */
export function createAgentStop(chat: ChatSession) {
  const { sessionId } = chat;
  const store = createStore(() => ({ isStopping: false }));
  let spinner: ReturnType<typeof setTimeout> | undefined;
  let end = () => {};

  function rest(): void {
    clearTimeout(spinner);
    if (store.getState().isStopping) store.setState({ isStopping: false });
  }

  return {
    ...readable(store),

    async handleAbort(): Promise<void> {
      const identity = chat.identity();
      if (!identity || store.getState().isStopping) return;
      store.setState({ isStopping: true });
      spinner = setTimeout(rest, SPINNER_MS);
      const { agentType, workDir, session } = chat.getState();
      const agentSessionId = session?.agentSessionId ?? null;
      const params = { ...identity, sessionId, agentType, agentSessionId, workDir };
      const askedAt = Date.now();
      try {
        await requestChatAbort(chat.send, params);
      } catch {
        return;
      }
      if (Date.now() - askedAt > ANSWER_WAIT_MS) return;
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
      );
    },
    stop: () => end(),
  };
}
