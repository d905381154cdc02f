import type { RelayConnectionState } from '@/sync/relay/connection/relayClient';
import type { MachineEventHandler } from '@/sync/relay/machineChannels';
import type { RelayManager } from '@/sync/relay/relayManager';
import { getRelayManager, subscribeRelayManager } from '@/sync/relay/relayRegistry';

export interface MachineHoldOptions {
  onState(state: RelayConnectionState): void;
  onEvent?: MachineEventHandler;
  getManager?(): RelayManager | null;
}

/**
 * Holds a machine until the returned function is called: its events and its state come to this device. When
 * another relay manager takes over, the machine is released on the old one and acquired on the new one.
 */
export function holdMachine(
  machineId: string,
  { onState, onEvent, getManager = getRelayManager }: MachineHoldOptions,
): () => void {
  const handler: MachineEventHandler = (frame) => onEvent?.(frame);
  let manager: RelayManager | null | undefined;
  let letGo: (() => void) | undefined;

  const follow = () => {
    const current = getManager();
    if (current === manager) return;
    const wasHeld = !!letGo;
    letGo?.();
    // Everything that the holder had set up with the machine, such as a stream, ended with the old socket.
    if (wasHeld) onState('disconnected');
    manager = current;
    letGo = current ? hold(current) : undefined;
    if (!letGo && !wasHeld) onState('disconnected');
  };
  const hold = (current: RelayManager) => {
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
    letGo?.();
  };
}
