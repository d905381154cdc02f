import type { DesktopAccountPhase, DesktopAccountStatus } from '@/desktop/bridge/readAccountSync';
import { emitHostEvent, signedInId } from '@/desktop/host/events';
import { listAnswers } from '@/model/account/listAnswers';
import type { RelayConnectivityPhase } from '@/model/relay/relayConnectivity';
import { deepEqual } from '@/model/value/deepEqual';
import { useAuthStore } from '@/service/sign-in/authStore';
import { engineRuntime } from '@/sync/account/engineRuntime';

let isCatchingUp = false;

function phaseOf(relay: RelayConnectivityPhase | undefined): DesktopAccountPhase {
  if (relay === 'blocked' || relay === 'offline') return relay;
  if (relay !== 'connected') return 'connecting';
  return isCatchingUp ? 'syncing' : 'ready';
}

export function accountStatus(): DesktopAccountStatus {
  if (!signedInId()) return { phase: 'signed-out', remoteResolved: false, connectivity: null };
  const connectivity = engineRuntime.getConnectivitySnapshot();
  const lists = listAnswers.getState();
  const remoteResolved = lists.machines === 'answered';
  return { phase: phaseOf(connectivity?.phase), remoteResolved, lists, connectivity };
}

let published: { accountId: string | null; status: DesktopAccountStatus } | undefined;

function publishStatus(): void {
  const now = { accountId: signedInId(), status: accountStatus() };
  if (deepEqual(now, published)) return;
  published = now;
  emitHostEvent('status', now.status);
}

export function setCatchingUp(isRunning: boolean): void {
  isCatchingUp = isRunning;
  publishStatus();
}

/** Publishes a `status` event at each change, until the returned function is called. */
export function publishStatusChanges(): () => void {
  const ends = [
    useAuthStore.subscribe(publishStatus),
    listAnswers.subscribe(publishStatus),
    engineRuntime.subscribeConnectivity(publishStatus),
  ];
  return () => {
    for (const end of ends) end();
  };
}
