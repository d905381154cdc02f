import { isMachineOwner } from '@/machines/presence/machineOwnership';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import type { Machine } from '@/model/machine/machine';
import { listedMachines } from '@/model/stores/machinesStore';

/** The service doesn't always name the machine. */
export interface Claim {
  machineId?: string;
}

interface Calls {
  claimPair(token: string): Promise<Claim>;
  reloadMachines(): Promise<Machine[]>;
}

/** A code can be claimed once. If it is entered again after that, no request is sent. */
export function createPairingClaim({ claimPair, reloadMachines }: Calls) {
  let accepted: { token: string; claim: Claim } | undefined;
  /** The machines before the first attempt, or undefined if they were not loaded yet. */
  let tried: { token: string; machines?: readonly Machine[] } | undefined;

  /**
   * If the answer to a claim is lost, the service refuses every later attempt. That the claim has
   * worked shows in the list of machines, which has a new one.
   */
  async function findGained(): Promise<Claim | undefined> {
    const before = tried?.machines;
    const machines = before && (await reloadMachines().catch(() => before));
    const gained = machines?.find(
      (machine) => isMachineOwner(machine) && !before?.some(({ id }) => id === machine.id),
    );
    return gained && { machineId: gained.id };
  }

  return {
    async claim(token: string): Promise<Claim> {
      if (accepted?.token === token) return accepted.claim;
      if (tried?.token !== token) tried = { token, machines: listedMachines() };
      const claim = await claimPair(token).catch(async (error) => {
        const gained = apiErrorStatus(error) === 401 ? undefined : await findGained();
        if (!gained) throw error;
        return gained;
      });
      accepted = { token, claim };
      return claim;
    },

    /** The error to show if the claim of this code has failed, or the list after it. */
    failureOf<const Refusal>(token: string, error: unknown, refusal: Refusal) {
      if (accepted?.token === token) return 'setup_claim_refresh_failed' as const;
      return apiErrorStatus(error) === 401 ? ('pair_auth_expired' as const) : refusal;
    },
  };
}
