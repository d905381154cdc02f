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

/** Calls the listener at once and at every change, even if the manager is replaced. */
export function subscribeRelayConnectivity(
  listener: (snapshot: RelayConnectivitySnapshot | null) => void,
): () => void {
  const unsubscribe = connectivity.subscribe(listener);
  listener(registered?.getUserConnectivitySnapshot() ?? null);
  return unsubscribe;
}

/**
 * Calls the listener when the manager is replaced, for example after a sign-in. Machines that were acquired on
 * the old manager must be released there, and acquired on the new one.
 */
export const subscribeRelayManager = managers.subscribe;
