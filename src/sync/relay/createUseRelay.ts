import { useCallback, useEffect, useRef, useState } from 'react';
import type { RelayRequestFrame, RelayResponseFrame } from '@/model/relay/relayFrame';
import type { RelayConnectionState } from '@/sync/relay/connection/relayClient';
import type { MachineEventHandler } from '@/sync/relay/machineChannels';
import type { RelayManager } from '@/sync/relay/relayManager';
import { subscribeToMachine } from '@/sync/relay/subscribeToMachine';

export interface MachineRelay {
  state: RelayConnectionState;
  /** Waits for the connection. Fails at once if `machineId` is missing or nobody is signed in. */
  send(frame: RelayRequestFrame): Promise<RelayResponseFrame>;
}

/**
 * Returns a hook that calls `subscribeToMachine` while the screen is mounted. The app's screens use
 * `accountRuntime.followMachine` instead, which also works on the desktop.
 */
export function createUseRelay(getManager: () => RelayManager | null) {
  // biome-ignore lint/correctness/noComponentHookFactories: called once, when a module loads
  return function useRelay(
    machineId: string | null | undefined,
    onEvent?: MachineEventHandler,
  ): MachineRelay {
    const [state, setState] = useState<RelayConnectionState>('disconnected');
    const latestOnEvent = useRef(onEvent);
    useEffect(() => {
      latestOnEvent.current = onEvent;
    });

    useEffect(() => {
      if (!machineId) {
        setState('disconnected');
        return;
      }
      return subscribeToMachine(machineId, {
        onState: setState,
        onEvent: (frame) => latestOnEvent.current?.(frame),
        getManager,
      });
    }, [machineId]);

    const send = useCallback(
      async (frame: RelayRequestFrame) => {
        const manager = getManager();
        if (!machineId || !manager) throw new Error('Not connected');
        return manager.sendWhenReady(machineId, frame);
      },
      [machineId],
    );

    return { state, send };
  };
}
