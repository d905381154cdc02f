import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';
import { callAll } from '@/sync/relay/callAll';
import type { RelayManager } from '@/sync/relay/relayManager';

let registered: RelayManager | null = null;
let unfollow: (() => void) | undefined;
const connectivityListeners = new Set<(snapshot: RelayConnectivitySnapshot | null) => void>();
const managerListeners = new Set<(manager: RelayManager | null) => void>();

/** The relay manager of the current sign-in. */
export function getRelayManager(): RelayManager | null {
  return registered;
}

export function setRelayManager(manager: RelayManager | null): void {
  if (manager === registered) return;
  unfollow?.();
  registered = manager;
  unfollow = manager?.onUserConnectivityChange(publish);
  publish(manager?.getUserConnectivitySnapshot() ?? null);
  callAll(managerListeners, manager);
}

/** Calls the listener at once and at every change, across replacements of the manager. */
export function subscribeRelayConnectivity(
  listener: (snapshot: RelayConnectivitySnapshot | null) => void,
): () => void {
  connectivityListeners.add(listener);
  listener(registered?.getUserConnectivitySnapshot() ?? null);
  return () => {
    connectivityListeners.delete(listener);
  };
}

/**
 * Calls the listener when another manager takes over, as after each sign-in. The old manager's holds are
 * then of no use: release the machines there, and acquire them on the new one.
 */
export function subscribeRelayManager(
  listener: (manager: RelayManager | null) => void,
): () => void {
  managerListeners.add(listener);
  return () => {
    managerListeners.delete(listener);
  };
}

function publish(snapshot: RelayConnectivitySnapshot | null): void {
  callAll(connectivityListeners, snapshot);
}
