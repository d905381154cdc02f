import type { RelayRequestFrame, RelayResponseFrame } from '@/model/relay/relayFrame';
import { useAuthStore } from '@/service/sign-in/authStore';
import { RelayCutOffError } from '@/sync/relay/connection/relayRequests';
import { RelayConnectionError, type RelayManager } from '@/sync/relay/relayManager';
import { getRelayManager, subscribeRelayManager } from '@/sync/relay/relayRegistry';

const RENEWAL_WAIT_MS = 10_000;

const signedInId = () => useAuthStore.getState().user?.id;

export interface MachineWaits {
  /** For the machine to become reachable; 10 s unless given. */
  connectTimeoutMs?: number;
  /** For the answer, from the sending; 30 s unless given. */
  responseTimeoutMs?: number;
  /** The request changes nothing, and leaves once more when a lost connection has cut off its answer. */
  repeatable?: boolean;
}

/** A request that could not leave under the old token leaves under the renewed one. */
export async function sendAcrossRenewal(
  machineId: string,
  frame: RelayRequestFrame,
  waits: MachineWaits = {},
): Promise<RelayResponseFrame> {
  const { connectTimeoutMs, responseTimeoutMs, repeatable } = waits;
  const send = (relay: RelayManager) =>
    relay.sendWhenReady(machineId, frame, connectTimeoutMs, responseTimeoutMs);
  const relay = getRelayManager();
  const accountId = signedInId();
  if (!relay) throw new Error('Not connected');
  try {
    return await send(relay);
  } catch (error) {
    if (repeatable && error instanceof RelayCutOffError && signedInId() === accountId) {
      return sendAcrossRenewal(machineId, frame, { ...waits, repeatable: false });
    }
    if (!(error instanceof RelayConnectionError)) throw error;
    const isRenewed = error.snapshot.reason === 'auth_required' && (await renewal(relay));
    const current = getRelayManager();
    if (!current || signedInId() !== accountId) throw error;
    if (current === relay && !isRenewed) throw error;
    return send(current);
  }
}

/** Waits until the relay is tried again, under a renewed token or in another sign-in. */
function renewal(relay: RelayManager): Promise<boolean> {
  return new Promise((resolve) => {
    const end = (isRenewed: boolean) => {
      clearTimeout(timer);
      unsubscribe();
      unfollow();
      resolve(isRenewed);
    };
    const look = () => relay.getUserConnectivitySnapshot().phase !== 'blocked' && end(true);
    const timer = setTimeout(() => end(false), RENEWAL_WAIT_MS);
    const unsubscribe = subscribeRelayManager(() => end(true));
    const unfollow = relay.onUserConnectivityChange(look);
    look();
  });
}
