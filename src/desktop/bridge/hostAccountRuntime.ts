import {
  desktopAccountActions,
  getDesktopAccountRuntimeState,
  startDesktopAccountRuntime,
  subscribeDesktopAccountRuntimeState,
} from '@/desktop/bridge/desktopAccountActions';
import { unlessGone } from '@/model/failure/apiErrorStatus';
import {
  DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT,
  type RelayConnectivityPhase,
  type RelayConnectivitySnapshot,
} from '@/model/relay/relayConnectivity';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { sessionById } from '@/model/stores/sessionsStore';
import { createChange } from '@/service/change';
import type { AccountRuntime, RequestMachine } from '@/sync/account/accountRuntime';
import {
  type SessionUpdate,
  sessionAccountClient,
} from '@/sync/account/clients/sessionAccountClient';
import {
  ACCOUNT_MACHINE_OPERATION_BY_METHOD,
  type AccountMachineRequestMethod,
} from '@/sync/account/machineRequestMethods';
import { observeMachine } from '@/sync/account/observeMachine';
import { updateListedSession } from '@/sync/account/updateListedSession';
import type { RelayConnectionState } from '@/sync/relay/connection/relayClient';
import { connectionTime } from '@/sync/relay/status/connectivity';

function operationOf(method: AccountMachineRequestMethod): string {
  const operation = ACCOUNT_MACHINE_OPERATION_BY_METHOD[method];
  if (!operation) throw new Error('Machine request method is not allowed');
  return operation;
}

const requestMachine: RequestMachine = async (
  machineId,
  method,
  params,
  { waitUntilReady, connectTimeoutMs, responseTimeoutMs } = {},
) =>
  desktopAccountActions.requestMachineOperation(operationOf(method), machineId, params, {
    // With 0, the request fails at once if the machine is not connected.
    connectTimeoutMs: waitUntilReady === false ? 0 : connectTimeoutMs,
    responseTimeoutMs,
  });

const CHANNEL_STATES: Record<RelayConnectivityPhase, RelayConnectionState> = {
  connected: 'connected',
  connecting: 'connecting',
  recovering: 'connecting',
  blocked: 'disconnected',
  offline: 'disconnected',
};

const HOST_IS_AWAY: RelayConnectivitySnapshot = {
  ...DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT,
  phase: 'blocked',
  reason: 'server_unavailable',
};

/** If the host has failed, nobody knows the relay's state. The relay then counts as blocked. */
const getConnectivitySnapshot = (): RelayConnectivitySnapshot | null => {
  const { error, status } = getDesktopAccountRuntimeState();
  return error ? HOST_IS_AWAY : (status?.connectivity ?? null);
};

const channelState = (): RelayConnectionState => {
  const phase = getConnectivitySnapshot()?.phase;
  return phase ? CHANNEL_STATES[phase] : 'disconnected';
};

/** Calls the listener at once, and again whenever the value changes. */
function subscribeTo<Value>(get: () => Value, listener: (value: Value) => void): () => void {
  let last = get();
  listener(last);
  return subscribeDesktopAccountRuntimeState(() => {
    const now = get();
    if (Object.is(now, last)) return;
    last = now;
    listener(now);
  });
}

/**
 * Changes a session at the service and at the host. A draft session is changed only at the host, because
 * the service doesn't know it yet.
 */
async function changeSession(sessionId: string, change: SessionUpdate): Promise<void> {
  const listed = sessionById(sessionId);
  const isDraft = listed?.localCreationState === 'draft';
  const current = isDraft ? listed : await updateListedSession(sessionId, change);
  if (!current) return;
  const stored = desktopAccountActions.persistSession({ ...current, ...change });
  // The service has accepted the change and will report it to the host, so a failure here is ignored.
  await (isDraft ? stored : stored.catch(() => {}));
}

/** The relay's connection over which the host has last brought its data up to date for `readActivity`. */
let reconciledOver: number | null = null;

/** Answers the account requests of the screens through the host of a desktop window. */
export const hostAccountRuntime: AccountRuntime = {
  loadProjectSessions: desktopAccountActions.loadProjectSessions,

  async persistSession(session) {
    await desktopAccountActions.persistSession(session);
  },

  async deleteSession(sessionId, policy = 'auto') {
    await desktopAccountActions.deleteSession(sessionId, policy);
  },

  renameSession: (sessionId, title) => changeSession(sessionId, { title }),

  changeSessionModel: changeSession,

  async updateSessionUserState(sessionId, change) {
    await desktopAccountActions.updateSessionUserState(sessionId, change);
  },

  async markSessionRead(sessionId, lastReadAt, watermark) {
    await desktopAccountActions.markSessionRead(sessionId, lastReadAt, watermark);
  },

  async readActivity(sessionId) {
    const connection = connectionTime(getConnectivitySnapshot());
    if (connection === null || connection !== reconciledOver) {
      await desktopAccountActions.reconcile();
      reconciledOver = connection;
    }
    const listed = sessionById(sessionId);
    // Lists leave out some sessions, such as those of internal workers.
    const session = listed ?? (await sessionAccountClient.getSession(sessionId));
    return session.activity ?? null;
  },

  async deleteProject(projectId) {
    await desktopAccountActions.deleteProject(projectId).catch((error) => {
      unlessGone(error);
      // The service no longer has the project, but the host still lists it. So the host syncs its lists.
      void desktopAccountActions.reconcile().catch(() => {});
    });
  },

  /** Shows the new project at once, and has the host load it from the service. */
  async persistProject(project) {
    useProjectsStore.getState().upsertProject(project);
    await desktopAccountActions.reconcile().catch(() => {});
  },

  async reloadLists() {
    await startDesktopAccountRuntime();
    await Promise.all([
      desktopAccountActions.reconnect('manual'),
      desktopAccountActions.reconcile(),
    ]);
  },

  /** Deletes the account's data at the host, unless the host has switched to another account by now. */
  async forgetAccount(accountId) {
    const hostAccountId = getDesktopAccountRuntimeState().accountId;
    if (!hostAccountId || hostAccountId === accountId) await desktopAccountActions.clearLocalData();
  },

  async reconnect(reason = 'manual') {
    await desktopAccountActions.reconnect(reason);
  },

  observeMachine: desktopAccountActions.observeMachine,

  async unobserveMachine(machineId) {
    await desktopAccountActions.unobserveMachine(machineId);
  },

  requestMachine,
  changeMachine: createChange(requestMachine),

  followMachine(machineId, onState) {
    const observation = observeMachine(machineId, hostAccountRuntime);
    const unfollow = subscribeTo(channelState, onState);
    return () => {
      unfollow();
      observation.release();
    };
  },

  getConnectivitySnapshot,

  subscribeConnectivity: (listener) => subscribeTo(getConnectivitySnapshot, listener),
};
