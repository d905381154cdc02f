import {
  type MachinePresentationState,
  machineStates,
} from '@/machines/presence/machinePresentation';
import { useMachinePresentationState } from '@/machines/presence/useMachinePresentationState';
import type { Machine } from '@/model/machine/machine';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';

export interface ShownMachineState {
  presentation: MachinePresentationState;
  /** Without a connection to the relay, the state of every machine is unknown. */
  relayConnected: boolean;
  shown: (typeof machineStates)[keyof typeof machineStates];
}

/** The state of a machine, for its rows and its page. */
export function useShownMachineState(machine: Machine | undefined): ShownMachineState {
  const phase = useRelayConnectivitySnapshot()?.phase;
  const presentation = useMachinePresentationState(machine?.online, phase, machine?.id);
  return {
    presentation,
    relayConnected: phase === 'connected',
    shown: machineStates[machine?.remoteAccessDisabledAt ? 'paused' : presentation],
  };
}
