import { useChatStore } from '@/model/stores/chatStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

const LONG_LIST = 200;
const GATHER_MS = 200;

/**
 * Returns the function that updates a session in the lists after new messages were stored. Each update of a
 * long list takes time, so a long list is updated in batches. Only the session of the open chat never waits.
 */
export function createCommitPublisher() {
  const waiting = new Set<string>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function publish(): Promise<void> {
    const ids = [...waiting];
    waiting.clear();
    clearTimeout(timer);
    timer = undefined;
    await getSyncEngine()?.showStored(ids);
  }

  return async (sessionId: string): Promise<void> => {
    waiting.add(sessionId);
    const isShort = useSessionsStore.getState().sessions.length < LONG_LIST;
    if (isShort || sessionId === useChatStore.getState().sessionId) await publish();
    else timer ??= setTimeout(publish, GATHER_MS);
  };
}
