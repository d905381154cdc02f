import type { DesktopAccountRuntimeState } from '@/desktop/bridge/desktopAccountRuntime';
import type { ListAnswer } from '@/model/account/listAnswers';
import type { Machine } from '@/model/machine/machine';
import { DISCONNECTED_DELAY_MS } from '@/sync/relay/status/connectivity';

/** "empty" is said only once the service has confirmed it. */
export type DesktopMachineListSurface =
  'forbidden' | 'initial-loading' | 'error' | 'offline' | 'ready' | 'empty';

export interface DesktopMachineInventory {
  machines: readonly Machine[];
  surface: DesktopMachineListSurface;
}

interface Sources {
  /** The account that is signed in. */
  accountId: string | null | undefined;
  /** What the store holds, and what the service has said of it. */
  machines: readonly Machine[];
  answer: ListAnswer;
  runtime: DesktopAccountRuntimeState;
  /** The connection has been down for longer than a reconnect usually takes. */
  isCutOff: boolean;
}

/** From when on an outage is told; null while the connection holds. */
export function outageShowsAt({ status }: DesktopAccountRuntimeState): number | null {
  const since = status?.connectivity?.disconnectedAt ?? null;
  return since === null ? null : since + DISCONNECTED_DELAY_MS;
}

const NONE: readonly Machine[] = [];

const EMPTY_SURFACES = {
  awaited: 'initial-loading',
  failed: 'error',
  answered: 'empty',
} as const;

/** The one answer to what every list of machines shows, so that all of them agree. */
export function resolveDesktopMachineInventory(sources: Sources): DesktopMachineInventory {
  const { accountId, machines, runtime } = sources;
  const { status, error } = runtime;
  if (!accountId) return { machines: NONE, surface: 'forbidden' };
  // A start that failed knows of no account, and would otherwise load for ever.
  const hasFailedToStart = error !== null && runtime.accountId === null;
  if (runtime.accountId !== accountId && !hasFailedToStart) {
    return { machines: NONE, surface: 'initial-loading' };
  }
  if (isForbidden(runtime)) return { machines: NONE, surface: 'forbidden' };
  if (!runtime.bootstrapped) return { machines, surface: error ? 'error' : 'initial-loading' };
  if (error || status?.phase === 'blocked') return { machines, surface: 'error' };
  if (status?.phase === 'offline') return { machines, surface: 'offline' };
  // The device has a network: it is the service that is away.
  if (sources.isCutOff) return { machines, surface: 'error' };
  if (machines.length > 0) return { machines, surface: 'ready' };
  return { machines: NONE, surface: EMPTY_SURFACES[sources.answer] };
}

/** A list that is held from an earlier start says nothing of a machine that it lacks. */
export const surfaceWithout = (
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
