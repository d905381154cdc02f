import { useChatStore } from '@/model/stores/chatStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

const LONG_LIST = 200;
const GATHER_MS = 200;

/**
 * Shows in the lists that more of a conversation was stored. The longer the list, the more time each change
 * takes, so a long list gets the changes in batches. Only the open chat never waits.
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
