import { UnsentError } from '@/model/machine/machineAnswer';
import type { RelayRequestFrame, RelayResponseFrame } from '@/model/relay/relayFrame';
import { useAuthStore } from '@/service/sign-in/authStore';
import { RelayCutOffError } from '@/sync/relay/connection/relayRequests';
import { RelayConnectionError, type RelayManager } from '@/sync/relay/relayManager';
import { getRelayManager, subscribeRelayManager } from '@/sync/relay/relayRegistry';

const RENEWAL_WAIT_MS = 10_000;

const signedInId = () => useAuthStore.getState().user?.id;

export interface MachineWaits {
  /** How long to wait until the machine can be reached; 10 s unless given. */
  connectTimeoutMs?: number;
  /** How long to wait for the answer after the request was sent; 30 s unless given. */
  responseTimeoutMs?: number;
  /** Whether to send the request once more if the connection is lost. Only for requests that change nothing. */
  repeatable?: boolean;
}

/**
 * Sends a request. If the relay has refused the access token, waits for a new token before sending the request.
 */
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
  if (!relay) throw new UnsentError('Not connected');
  try {
    return await send(relay);
  } catch (error) {
    if (repeatable && error instanceof RelayCutOffError && signedInId() === accountId) {
      return sendAcrossRenewal(machineId, frame, { ...waits, repeatable: false });
    }
    if (!(error instanceof RelayConnectionError)) throw error;
    const isRenewed = error.snapshot.reason === 'auth_required' && (await renewal(relay));
    // The request was not sent. Try again only if the connection was renewed or there is a new relay manager.
    const current = getRelayManager();
    if (!current || signedInId() !== accountId) throw error;
    if (current === relay && !isRenewed) throw error;
    return send(current);
  }
}

/** Waits until the relay connects with a new token or is replaced. Returns false if that takes too long. */
function renewal(relay: RelayManager): Promise<boolean> {
  return new Promise((resolve) => {
    const end = (isRenewed: boolean) => {
      clearTimeout(timer);
      unsubscribe();
      unfollow();
      resolve(isRenewed);
    };
    const check = () => relay.getUserConnectivitySnapshot().phase !== 'blocked' && end(true);
    const timer = setTimeout(() => end(false), RENEWAL_WAIT_MS);
    const unsubscribe = subscribeRelayManager(() => end(true));
    const unfollow = relay.onUserConnectivityChange(check);
    check();
  });
}
