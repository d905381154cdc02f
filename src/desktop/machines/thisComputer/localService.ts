import type { Machine } from '@/model/machine/machine';
import type {
  DesktopControlBridge,
  DesktopControlStatus,
  DesktopDaemonAnswer,
} from '@/platform/desktopHost/bridge';

export interface DesktopControlStateOptions {
  /** Whether the host has no control bridge. */
  unavailable?: boolean;
  connectorMissing?: boolean;
  setupRunning?: boolean;
  /** Whether the service sees the machine online; absent while this is unknown. */
  serverOnline?: boolean;
  /** Whether the machine is in the account's list. */
  serverMachineKnown?: boolean;
}

export type DesktopControlStateKey =
  | 'setup-running'
  | 'missing-connector'
  | 'loading'
  | 'unsupported-source'
  | 'incompatible'
  | 'error'
  | 'unpaired'
  | 'paused'
  | 'connected'
  | 'service-running'
  | 'stopped';

type Status = DesktopControlStatus | null | undefined;

export const isServiceRunning = (status: Status): boolean => !!status?.running && !status.stale;

/**
 * The first condition that matches decides. "unsupported-source": the client belongs to an older version of
 * the desktop app, or its origin is unknown. The app never starts or stops such a client.
 */
export function getDesktopControlStateKey(
  status: Status,
  options: DesktopControlStateOptions = {},
): DesktopControlStateKey {
  if (options.setupRunning) return 'setup-running';
  if (options.connectorMissing) return 'missing-connector';
  if (!status) return 'loading';
  const { launcher, running, error = '' } = status;
  const isUnsupported = launcher === 'desktop-managed' || (running && launcher === 'unknown');
  if (isUnsupported || /unsupported_daemon_source|unknown launcher/.test(error)) {
    return 'unsupported-source';
  }
  if (/protocol is incompatible|does not support/.test(error)) return 'incompatible';
  if (error) return 'error';
  if (status.paired === false) return 'unpaired';
  if (status.remoteAccessDisabled) return isServiceRunning(status) ? 'error' : 'paused';
  if (options.serverOnline) return 'connected';
  if (isServiceRunning(status)) return 'service-running';
  return status.stale ? 'stopped' : 'paused';
}

export interface DesktopLocalServicePresentation {
  status: 'checking' | 'running' | 'stopped' | 'attention';
  canToggle: boolean;
  toggle: 'start' | 'stop';
}

export function resolveDesktopLocalServicePresentation(seen: {
  state: DesktopControlStateKey;
  /** Whether the machine on the page is this computer. */
  matchingMachine: boolean;
  bridgeAvailable: boolean;
  running: boolean;
  actionFailed: boolean;
}): DesktopLocalServicePresentation {
  const { state } = seen;
  if (state === 'loading' || state === 'setup-running') {
    return { status: 'checking', canToggle: false, toggle: 'start' };
  }
  const isNotChangeable =
    state === 'missing-connector' ||
    state === 'unpaired' ||
    state === 'incompatible' ||
    state === 'unsupported-source';
  if (isNotChangeable || !seen.bridgeAvailable || !seen.matchingMachine) {
    return { status: 'attention', canToggle: false, toggle: 'start' };
  }
  if (state === 'error' || seen.actionFailed) {
    return { status: 'attention', canToggle: true, toggle: seen.running ? 'stop' : 'start' };
  }
  return state === 'connected' || state === 'service-running'
    ? { status: 'running', canToggle: true, toggle: 'stop' }
    : { status: 'stopped', canToggle: true, toggle: 'start' };
}

/** Starts or stops the service. Fails unless the returned status shows the change. */
export async function runDesktopLocalServiceAction(
  bridge: Pick<DesktopControlBridge, 'startDaemon' | 'stopDaemon'>,
  action: 'start' | 'stop',
  failureText: string,
): Promise<DesktopDaemonAnswer> {
  const status = await (action === 'start' ? bridge.startDaemon() : bridge.stopDaemon());
  if (status?.error) throw new Error(status.error);
  const isDone =
    action === 'start'
      ? status?.running && !status.stale && !status.remoteAccessDisabled
      : status?.running === false && status.remoteAccessDisabled === true;
  if (!isDone) throw new Error(failureText);
  return status;
}

export function getDesktopControlStatusOptions(
  status: Status,
  machines: readonly Machine[],
  unavailable = false,
): DesktopControlStateOptions {
  const machine = status?.machineId && machines.find(({ id }) => id === status.machineId);
  return {
    unavailable,
    serverOnline: machine ? machine.online : undefined,
    serverMachineKnown: !!machine,
  };
}
