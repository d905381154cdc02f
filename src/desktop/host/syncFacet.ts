import { accountStatus, publishStatusChanges, setCatchingUp } from '@/desktop/host/accountStatus';
import { answer } from '@/desktop/host/answer';
import {
  emitHostEvent,
  hostRevision,
  signedInId,
  subscribeHostEvents,
} from '@/desktop/host/events';
import { syncCommands } from '@/desktop/host/operations';
import { publishAgentRevisions } from '@/desktop/host/operations/agentRevision';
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
  // Finds out the service's address again if the stored one is old.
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
    publishStatusChanges(),
    publishAgentRevisions(),
  ];
  return () => {
    for (const stop of stops.reverse()) stop();
  };
}

/** Settles when the stores contain the account's data from the database, or nobody is signed in. */
function untilStoredShown(): Promise<void> {
  const isShown = () => !signedInId() || !useSessionsStore.getState().loading;
  if (isShown()) return Promise.resolve();
  return new Promise((resolve) => {
    const settle = () => {
      if (!isShown()) return;
      for (const end of ends) end();
      resolve();
    };
    const ends = [useSessionsStore.subscribe(settle), useAuthStore.subscribe(settle)];
  });
}

/** The lists are getters that read the window's own stores, so they are always current. */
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
  getState: () => answer(() => untilStoredShown().then(snapshot)),

  /** The account is synced as long as there is a listener. */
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
