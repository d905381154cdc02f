import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';
import { createEventBus } from '@/model/screen/eventBus';
import type { RelayManager } from '@/sync/relay/relayManager';

let registered: RelayManager | null = null;
let unfollow: (() => void) | undefined;
const connectivity = createEventBus<RelayConnectivitySnapshot | null>('relay');
const managers = createEventBus<RelayManager | null>('relay');

/** The relay manager of the current sign-in. */
export function getRelayManager(): RelayManager | null {
  return registered;
}

export function setRelayManager(manager: RelayManager | null): void {
  if (manager === registered) return;
  unfollow?.();
  registered = manager;
  unfollow = manager?.onUserConnectivityChange(connectivity.publish);
  connectivity.publish(manager?.getUserConnectivitySnapshot() ?? null);
  managers.publish(manager);
}

/** Calls the listener at once and at every change, across replacements of the manager. */
export function subscribeRelayConnectivity(
  listener: (snapshot: RelayConnectivitySnapshot | null) => void,
): () => void {
  const unsubscribe = connectivity.subscribe(listener);
  listener(registered?.getUserConnectivitySnapshot() ?? null);
  return unsubscribe;
}

/**
 * Calls the listener when another manager takes over, as after each sign-in. The old manager's holds are
 * then of no use: release the machines there, and acquire them on the new one.
 */
export const subscribeRelayManager = managers.subscribe;
