import type { DesktopAccountRuntimeState } from '@/desktop/bridge/desktopAccountRuntime';
import type { ListAnswer } from '@/model/account/listAnswers';
import type { Machine } from '@/model/machine/machine';
import { DISCONNECTED_DELAY_MS } from '@/sync/relay/status/connectivity';

/** "empty" means that the service has confirmed that there are no machines. */
export type DesktopMachineListSurface =
  'forbidden' | 'initial-loading' | 'error' | 'offline' | 'ready' | 'empty';

export interface DesktopMachineInventory {
  machines: readonly Machine[];
  surface: DesktopMachineListSurface;
}

interface Sources {
  /** The account that is signed in. */
  accountId: string | null | undefined;
  /** The machines in the store, and whether the service has answered with their list. */
  machines: readonly Machine[];
  answer: ListAnswer;
  runtime: DesktopAccountRuntimeState;
  /** Whether the connection has been down for longer than a reconnect usually takes. */
  isCutOff: boolean;
}

/** The time at which a lost connection starts to be shown as an error. Null while there is a connection. */
export function timeToShowOutage({ status }: DesktopAccountRuntimeState): number | null {
  const disconnectedAt = status?.connectivity?.disconnectedAt ?? null;
  return disconnectedAt === null ? null : disconnectedAt + DISCONNECTED_DELAY_MS;
}

const NONE: readonly Machine[] = [];

const EMPTY_SURFACES = {
  awaited: 'initial-loading',
  failed: 'error',
  refused: 'forbidden',
  answered: 'empty',
} as const;

/**
 * Decides what a list of machines shows. All lists of machines use this function, so that they show the same.
 */
export function resolveDesktopMachineInventory(sources: Sources): DesktopMachineInventory {
  const { accountId, machines, runtime } = sources;
  const { status, error } = runtime;
  if (!accountId) return { machines: NONE, surface: 'forbidden' };
  // A runtime that has failed to start has no account either. Its failure is shown further down, because
  // "loading" would never end.
  const hasFailedToStart = error !== null && runtime.accountId === null;
  if (runtime.accountId !== accountId && !hasFailedToStart) {
    return { machines: NONE, surface: 'initial-loading' };
  }
  if (isForbidden(runtime)) return { machines: NONE, surface: 'forbidden' };
  if (!runtime.bootstrapped) return { machines, surface: error ? 'error' : 'initial-loading' };
  if (error || status?.phase === 'blocked') return { machines, surface: 'error' };
  if (status?.phase === 'offline') return { machines, surface: 'offline' };
  // The device has a network but no connection, so the service must be unreachable.
  if (sources.isCutOff) return { machines, surface: 'error' };
  if (machines.length > 0) return { machines, surface: 'ready' };
  return { machines: NONE, surface: EMPTY_SURFACES[sources.answer] };
}

/**
 * What to show for a machine that is missing in the list. Until the service has answered, the list
 * may be an old one, so the machine counts as loading, not as missing.
 */
export const surfaceOfMissingMachine = (
  surface: DesktopMachineListSurface,
  answer: ListAnswer,
): DesktopMachineListSurface => (surface === 'ready' ? EMPTY_SURFACES[answer] : surface);

function isForbidden({ status, error }: DesktopAccountRuntimeState): boolean {
  if (error && ['AUTH_REQUIRED', 'FORBIDDEN'].includes(error.code)) return true;
  if (status?.phase === 'signed-out') return true;
  const reason = status?.connectivity?.reason;
  return (
    status?.phase === 'blocked' && (reason === 'auth_required' || reason === 'permission_revoked')
  );
}
