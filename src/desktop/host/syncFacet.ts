import { accountStatus, setCatchingUp, tellStatusChanges } from '@/desktop/host/accountStatus';
import { answer } from '@/desktop/host/answer';
import {
  emitHostEvent,
  hostRevision,
  signedInId,
  subscribeHostEvents,
} from '@/desktop/host/events';
import { syncCommands } from '@/desktop/host/operations';
import { tellAgentRevisions } from '@/desktop/host/operations/agentRevision';
import { run } from '@/desktop/host/run';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import type { DesktopSyncFacet } from '@/platform/desktopHost/bridge';
import { ensureDetected } from '@/service/http/serverAddress';
import { useAuthStore } from '@/service/sign-in/authStore';
import { followRoomReadMarks } from '@/sync/replica/rooms/followRoomReadMarks';
import { startSync } from '@/sync/startSync';

function start(): () => void {
  ensureDetected().catch(() => {});
  const stops = [
    startSync({
      onFirstPass: setCatchingUp,
      onRoomStored: (roomId) =>
        emitHostEvent('room-revision', {
          roomId,
          scopes: roomId ? ['messages'] : ['inventory', 'messages'],
        }),
    }),
    followRoomReadMarks(),
    tellStatusChanges(),
    tellAgentRevisions(),
  ];
  return () => {
    for (const stop of stops.reverse()) stop();
  };
}

/** Settles when the stores hold what the database has of the account, or nobody is signed in. */
function storedListsShown(): Promise<void> {
  const isShown = () => !signedInId() || !useSessionsStore.getState().loading;
  if (isShown()) return Promise.resolve();
  return new Promise((resolve) => {
    const look = () => {
      if (!isShown()) return;
      for (const end of ends) end();
      resolve();
    };
    const ends = [useSessionsStore.subscribe(look), useAuthStore.subscribe(look)];
  });
}

/** The lists are getters on the stores that the window itself shows, and therefore always current. */
const snapshot = () => ({
  revision: hostRevision(),
  accountId: signedInId(),
  status: accountStatus(),
  get sessions() {
    return useSessionsStore.getState().sessions;
  },
  get machines() {
    return useMachinesStore.getState().machines;
  },
  get projects() {
    return useProjectsStore.getState().projects;
  },
});

let windows = 0;
let stop: (() => void) | undefined;

export const syncFacet: DesktopSyncFacet = {
  getState: () => answer(() => storedListsShown().then(snapshot)),

  /** The account is synced as long as somebody listens. */
  subscribe(listener) {
    const unsubscribe = subscribeHostEvents(listener);
    windows += 1;
    if (windows === 1) stop = start();
    let isEnded = false;
    return () => {
      if (isEnded) return;
      isEnded = true;
      unsubscribe();
      windows -= 1;
      if (windows === 0) stop?.();
    };
  },

  command: ({ operation, args }) => run(syncCommands, operation, args),
};
