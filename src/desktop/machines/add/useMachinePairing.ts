import { DesktopMachinePortError, desktopMachinePort } from '@/desktop/machines/desktopMachinePort';
import {
  type InvitationLink,
  parseDesktopMachineConnectionInput,
  REFUSED_CODE,
} from '@/machines/pairing/machineCode';
import { createMachineCodeClaim } from '@/machines/pairing/machineCodeClaim';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { useModel } from '@/ui/useModel';

/** Why the entered code was rejected, or pairing with it failed. */
type Refusal = 'invalid' | 'connection-failed' | 'pair_auth_expired';

function claimFailure(error: unknown): Refusal | undefined {
  if (!(error instanceof DesktopMachinePortError)) return undefined;
  if (error.code === 'AUTH_REQUIRED') return 'pair_auth_expired';
  const isUnreachable = error.retryable || /^(?:OFFLINE|BRIDGE_UNAVAILABLE)$/.test(error.code);
  return isUnreachable ? 'connection-failed' : undefined;
}

export const PAIRING_FAILURES = {
  invalid: 'desktop_add_machine_invalid',
  'connection-failed': 'desktop_add_machine_connection_failed',
  pair_auth_expired: 'pair_auth_expired',
  [REFUSED_CODE.typed]: REFUSED_CODE.typedOnDesktop,
  failure_unconfirmed: 'failure_unconfirmed',
  device_sign_in_unconfirmed: 'device_sign_in_unconfirmed',
  setup_claim_refresh_failed: 'desktop_add_machine_refresh_failed',
  setup_refresh_failed: 'desktop_add_machine_refresh_failed',
} as const;

interface PairingCallbacks {
  openInvitation(link: InvitationLink): void;
  onConnected(machineId: string): void;
}

/** Pairs a machine. The code is sent only once. Pairing succeeds when the list contains the machine. */
export function useMachinePairing(callbacks: PairingCallbacks) {
  return useModel(
    (inputs: () => PairingCallbacks) => {
      const isCurrent = whileSameAccount();
      return createMachineCodeClaim<Refusal>({
        read: parseDesktopMachineConnectionInput,
        claimPair: async (code) => ({ machineId: (await desktopMachinePort.claimPair(code)).id }),
        claimFailure,
        async reloadMachines() {
          const machines = await desktopMachinePort.listMachines();
          if (isCurrent()) useMachinesStore.getState().setMachines(machines);
          return machines;
        },
        isCurrent,
        openInvitation: (link) => inputs().openInvitation(link),
        onConfirmed: ({ machineId }) => machineId && inputs().onConnected(machineId),
        waitsForList: true,
      });
    },
    [],
    { inputs: callbacks },
  );
}
