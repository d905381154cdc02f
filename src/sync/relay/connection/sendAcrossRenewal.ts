import type { RelayRequestFrame, RelayResponseFrame } from '@/model/relay/relayFrame';
import { useAuthStore } from '@/service/sign-in/authStore';
import { RelayConnectionError } from '@/sync/relay/relayManager';
import { getRelayManager, subscribeRelayManager } from '@/sync/relay/relayRegistry';

const RENEWAL_WAIT_MS = 10_000;

const signedInId = () => useAuthStore.getState().user?.id;

/** A request that could not leave under the old token leaves under the renewed one. */
export async function sendAcrossRenewal(
  machineId: string,
  frame: RelayRequestFrame,
): Promise<RelayResponseFrame> {
  const relay = getRelayManager();
  const accountId = signedInId();
  if (!relay) throw new Error('Not connected');
  try {
    return await relay.sendWhenReady(machineId, frame);
  } catch (error) {
    if (!(error instanceof RelayConnectionError)) throw error;
    if (error.snapshot.reason === 'auth_required' && getRelayManager() === relay) await takeover();
    const renewed = getRelayManager();
    if (!renewed || renewed === relay || signedInId() !== accountId) throw error;
    return renewed.sendWhenReady(machineId, frame);
  }
}

function takeover(): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      unsubscribe();
      resolve();
    };
    const timer = setTimeout(end, RENEWAL_WAIT_MS);
    const unsubscribe = subscribeRelayManager(end);
  });
}
