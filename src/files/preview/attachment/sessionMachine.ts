import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { db } from '@/storage/database/db';

/**
 * The machine of a session: undefined while it is looked up, null when there is none. The store
 * holds only the sessions that lists show; a worker's or an agent's is in the database alone.
 */
export function createSessionMachine(sessionId = '') {
  const listed = () => useSessionsStore.getState().sessions.find(({ id }) => id === sessionId);
  const store = createStore<string | null | undefined>(() => listed()?.machineId);
  let unfollow: (() => void) | undefined;

  async function lookUp(): Promise<void> {
    if (store.getState()) return;
    const { serverSyncing } = useSessionsStore.getState();
    const session = listed() ?? (await db.getSession(sessionId).catch(() => undefined));
    if (store.getState() || (!session && serverSyncing)) return;
    store.setState(session?.machineId || null, true);
  }

  return {
    ...readable(store),
    start() {
      // Opened by its address, the screen may be there before the session has been synced.
      unfollow = useSessionsStore.subscribe(lookUp);
      return lookUp();
    },
    stop: () => unfollow?.(),
  };
}
