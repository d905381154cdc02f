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

/** Why the entered code or its claim failed. */
type Refusal = 'invalid' | 'connection-failed' | 'pair_auth_expired';

function claimFailure(error: unknown): Refusal | undefined {
  if (!(error instanceof DesktopMachinePortError)) return undefined;
  if (error.code === 'AUTH_REQUIRED') return 'pair_auth_expired';
  const isUnreached = error.retryable || /^(?:OFFLINE|BRIDGE_UNAVAILABLE)$/.test(error.code);
  return isUnreached ? 'connection-failed' : undefined;
}

export const PAIRING_FAILURES = {
  invalid: 'desktop_add_machine_invalid',
  'connection-failed': 'desktop_add_machine_connection_failed',
  pair_auth_expired: 'pair_auth_expired',
  [REFUSED_CODE.typed]: REFUSED_CODE.typedOnDesktop,
  setup_claim_refresh_failed: 'desktop_add_machine_refresh_failed',
  setup_refresh_failed: 'desktop_add_machine_refresh_failed',
} as const;

interface Ways {
  openInvitation(link: InvitationLink): void;
  onConnected(machineId: string): void;
}

/** A claim succeeds only once the list contains the machine, and is never sent twice. */
export function useMachinePairing(ways: Ways) {
  return useModel(
    (inputs: () => Ways) => {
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
    { inputs: ways },
  );
}
