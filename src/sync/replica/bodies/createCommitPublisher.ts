import { useChatStore } from '@/model/stores/chatStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

const LONG_LIST = 200;
const GATHER_MS = 200;

/**
 * Shows a session in the lists when more of its conversation has been stored. Each change of the
 * list costs in proportion to its length, so a long one takes them in batches; the open chat never
 * waits.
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
