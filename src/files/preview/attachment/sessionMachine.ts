import { createStore } from 'zustand/vanilla';
import { answerOf, listAnswers } from '@/model/account/listAnswers';
import { readable } from '@/model/screen/screenModel';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { db } from '@/storage/database/db';

/**
 * The machine of a session: undefined while nobody knows, null when there is no such session. The
 * store holds only the sessions that lists show; a worker's or an agent's is in the database alone.
 */
export function createSessionMachine(sessionId = '') {
  const listed = () => useSessionsStore.getState().sessions.find(({ id }) => id === sessionId);
  const store = createStore<string | null | undefined>(() => listed()?.machineId);
  let endings: (() => void)[] = [];

  async function lookUp(): Promise<void> {
    if (store.getState()) return;
    const isKnown = answerOf(['sessions']) === 'answered';
    const session = listed() ?? (await db.getSession(sessionId).catch(() => undefined));
    if (store.getState() || (!session && !isKnown)) return;
    store.setState(session?.machineId || null, true);
  }

  return {
    ...readable(store),
    start() {
      // Opened by its address, the screen may be there before the session has been synced.
      endings = [useSessionsStore.subscribe(lookUp), listAnswers.subscribe(lookUp)];
      return lookUp();
    },
    stop() {
      for (const end of endings.splice(0)) end();
    },
  };
}
