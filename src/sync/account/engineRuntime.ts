import { awaitFailedLists } from '@/model/account/listAnswers';
import type { Project } from '@/model/project/project';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { publishRoomSyncRequest } from '@/model/room/roomEvents';
import type { Session } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { db } from '@/storage/database/db';
import {
  type SessionModelChange,
  sessionAccountClient,
} from '@/sync/account/clients/sessionAccountClient';
import { draftTurns, withDraftUserState } from '@/sync/account/localSessionDraft';
import {
  type AccountMachineRequestMethod,
  isAccountMachineRequestMethod,
} from '@/sync/account/machineRequestMethods';
import { updateListedSession } from '@/sync/account/updateListedSession';
import { getSyncEngine } from '@/sync/engine/engineRegistry';
import type { NativeCleanupPolicy } from '@/sync/engine/sessionDeletions';
import type { SessionPageOptions, SessionPageResult } from '@/sync/engine/sessionLists';
import type { ReadWatermark, SessionUserStateChange } from '@/sync/engine/sessionUserStates';
import type { RelayConnectionState } from '@/sync/relay/connection/relayClient';
import { type MachineWaits, sendAcrossRenewal } from '@/sync/relay/connection/sendAcrossRenewal';
import { holdMachine } from '@/sync/relay/holdMachine';
import { getRelayManager } from '@/sync/relay/relayRegistry';
import {
  getToldConnectivity,
  subscribeToldConnectivity,
} from '@/sync/relay/status/toldConnectivity';

export interface MachineRequestOptions extends MachineWaits {
  /** False: the request fails at once if the machine is not connected. */
  waitUntilReady?: boolean;
}

function engine() {
  const current = getSyncEngine();
  if (!current) throw new Error('Account sync is unavailable');
  return current;
}

const machineOffline = () => new Error('Machine is offline');

function relay() {
  const current = getRelayManager();
  if (!current) throw machineOffline();
  return current;
}

/** For each observed machine, the functions that end its observations, also after another sign-in. */
const observations = new Map<string, (() => void)[]>();

/** If the session is a draft, runs `act` while it stays one. Returns whether the session is a draft. */
const whileDraft = (sessionId: string, act?: () => Promise<unknown>): Promise<boolean> =>
  draftTurns.run(sessionId, async () => {
    if ((await db.getSessionSyncTarget(sessionId))?.localCreationState !== 'draft') return false;
    await act?.();
    return true;
  });

/**
 * Serves the account in this process: each call goes to the engine and the relay of the current sign-in.
 * Changes of a draft are only stored here, since the service does not know the session yet.
 */
export const engineRuntime = {
  async loadProjectSessions(
    projectId: string,
    page?: SessionPageOptions,
  ): Promise<SessionPageResult> {
    return engine().loadProjectSessions(projectId, page);
  },

  async persistSession(session: Session): Promise<void> {
    await engine().persistSession(session);
  },

  async deleteSession(sessionId: string, policy: NativeCleanupPolicy = 'auto'): Promise<void> {
    const wasDraft = await whileDraft(sessionId, async () => {
      await db.confirmSessionDeletions([{ sessionId }]);
      useSessionsStore.getState().removeSession(sessionId);
    });
    if (!wasDraft) await engine().requestSessionDeletion(sessionId, policy);
  },

  async renameSession(sessionId: string, title: string): Promise<void> {
    const wasDraft = await whileDraft(sessionId, () =>
      engine().queueSessionUpdate(sessionId, (draft) => ({ ...draft, title })),
    );
    if (wasDraft) return;
    const listed = await updateListedSession(sessionId, { title });
    if (listed) useSessionsStore.getState().upsertSession({ ...listed, title });
  },

  async changeSessionModel(sessionId: string, change: SessionModelChange): Promise<void> {
    const store = () => engine().queueSessionUpdate(sessionId, (held) => ({ ...held, ...change }));
    if (await whileDraft(sessionId, store)) return;
    await sessionAccountClient.updateSession(sessionId, change);
    // The service has the change and will send it again, so a failure to store it here is harmless.
    await store().catch(() => {});
  },

  async updateSessionUserState(sessionId: string, change: SessionUserStateChange): Promise<void> {
    const wasDraft = await whileDraft(sessionId, () =>
      engine().queueSessionUpdate(sessionId, (draft) => withDraftUserState(draft, change)),
    );
    if (!wasDraft) await engine().updateSessionUserState(sessionId, change);
  },

  async markSessionRead(
    sessionId: string,
    lastReadAt?: string,
    readWatermark?: ReadWatermark,
  ): Promise<void> {
    if (await whileDraft(sessionId)) return;
    await engine().markSessionRead(sessionId, lastReadAt, readWatermark);
  },

  async deleteProject(projectId: string): Promise<void> {
    await engine().deleteProject(projectId);
  },

  async persistProject(project: Project): Promise<void> {
    await engine().persistProject(project);
  },

  /** Runs when the user asks for the account's lists again. Fails if one of them does not come. */
  async reloadLists(): Promise<void> {
    awaitFailedLists(['machines', 'projects', 'sessions', 'rooms']);
    publishRoomSyncRequest('network-restored');
    const current = getSyncEngine();
    await current?.onReconnect();
    if (current?.isBehind) throw new Error('The service did not answer.');
  },

  /** Nothing to do here: the sign-out itself deletes what this process has stored of the account. */
  async forgetAccount(_accountId: string): Promise<void> {},

  async reconnect(reason = 'manual'): Promise<void> {
    relay().reconnectNow(reason);
  },

  /** The machine's events come until `unobserveMachine`. False when nobody is signed in. */
  async observeMachine(machineId: string): Promise<boolean> {
    const manager = relay();
    const letGo = holdMachine(machineId, { onState() {} });
    const isHeld = manager.getClient(machineId) !== null;
    if (isHeld) observations.set(machineId, [...(observations.get(machineId) ?? []), letGo]);
    else letGo();
    return isHeld;
  },

  async unobserveMachine(machineId: string): Promise<void> {
    observations.get(machineId)?.pop()?.();
    if (!getRelayManager()) throw machineOffline();
  },

  /** A machine's refusal is an answer with `ok` false, not a failure. */
  async requestMachine(
    machineId: string,
    method: AccountMachineRequestMethod,
    params: Record<string, unknown>,
    { waitUntilReady, ...waits }: MachineRequestOptions = {},
  ): Promise<RelayResponseFrame> {
    if (!isAccountMachineRequestMethod(method)) {
      throw new Error('Machine request method is not allowed');
    }
    const frame = { type: 'req', method, params } as const;
    const current = relay();
    if (waitUntilReady === false) {
      return current.send(machineId, frame, waits.responseTimeoutMs);
    }
    return sendAcrossRenewal(machineId, frame, waits);
  },

  /** Keeps a conversation's channel to its machine open until the returned function is called. */
  followMachine: (machineId: string, onState: (state: RelayConnectionState) => void) =>
    holdMachine(machineId, { onState }),

  /** Waits for the machine, also across a renewal of the access token. */
  sendToMachine: sendAcrossRenewal,

  getConnectivitySnapshot: getToldConnectivity,

  subscribeConnectivity: subscribeToldConnectivity,
};
