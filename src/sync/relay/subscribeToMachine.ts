import type { RelayConnectionState } from '@/sync/relay/connection/relayClient';
import type { MachineEventHandler } from '@/sync/relay/machineChannels';
import type { RelayManager } from '@/sync/relay/relayManager';
import { getRelayManager, subscribeRelayManager } from '@/sync/relay/relayRegistry';

export interface MachineSubscriptionOptions {
  onState(state: RelayConnectionState): void;
  onEvent?: MachineEventHandler;
  getManager?(): RelayManager | null;
}

/**
 * Reports a machine's events and the state of its connection, until the returned function is called. After
 * another sign-in there is a new relay manager. The machine is then released on the old one and acquired on
 * the new one.
 */
export function subscribeToMachine(
  machineId: string,
  { onState, onEvent, getManager = getRelayManager }: MachineSubscriptionOptions,
): () => void {
  const handler: MachineEventHandler = (frame) => onEvent?.(frame);
  let manager: RelayManager | null | undefined;
  let release: (() => void) | undefined;

  const follow = () => {
    const current = getManager();
    if (current === manager) return;
    const wasSubscribed = !!release;
    release?.();
    // Tells the caller that everything it had set up with the machine, such as a stream, has ended.
    if (wasSubscribed) onState('disconnected');
    manager = current;
    release = current ? subscribe(current) : undefined;
    if (!release && !wasSubscribed) onState('disconnected');
  };
  const subscribe = (current: RelayManager) => {
    const handle = current.acquire(machineId, handler);
    if (!handle) return undefined;
    onState(handle.getState());
    const unlisten = current.onStateChange(machineId, onState);
    return () => {
      unlisten();
      current.release(machineId, handler);
    };
  };

  const unsubscribe = subscribeRelayManager(follow);
  follow();
  return () => {
    unsubscribe();
    release?.();
  };
}
