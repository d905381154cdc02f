import type { MachinePresentationState } from '@/machines/presence/machinePresentation';
import { useMachinePresentationState } from '@/machines/presence/useMachinePresentationState';
import type { Machine } from '@/model/machine/machine';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';

const SHOWN = {
  paused: { label: 'machine_paused', tone: 'warning' },
  online: { label: 'machine_online', tone: 'success' },
  offline: { label: 'machine_offline', tone: 'tertiary' },
  reconnecting: { label: 'machine_reconnecting', tone: 'tertiary' },
  unknown: { label: 'unknown', tone: 'tertiary' },
} as const;

export interface MachineStatus {
  presentation: MachinePresentationState;
  /** While it does not hold, nothing is known of how any machine is doing. */
  relayConnected: boolean;
  /** A pause is told before anything else. */
  shown: (typeof SHOWN)[keyof typeof SHOWN];
}

/** How a machine is doing, for its rows and its page. */
export function useMachineStatus(machine: Machine | undefined): MachineStatus {
  const phase = useRelayConnectivitySnapshot()?.phase;
  const presentation = useMachinePresentationState(machine?.online, phase, machine?.id);
  return {
    presentation,
    relayConnected: phase === 'connected',
    shown: SHOWN[machine?.remoteAccessDisabledAt ? 'paused' : presentation],
  };
}
