import { isMachineOwner } from '@/machines/presence/machineOwnership';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import type { Machine } from '@/model/machine/machine';
import { listedMachines } from '@/model/stores/machinesStore';

/** The service need not name the machine. */
export interface Claim {
  machineId?: string;
}

interface Calls {
  claimPair(token: string): Promise<Claim>;
  reloadMachines(): Promise<Machine[]>;
}

/** A code is good for one claim: given again after the service has accepted it, it is not sent. */
export function createPairingClaim({ claimPair, reloadMachines }: Calls) {
  let accepted: { token: string; claim: Claim } | undefined;
  /** The machines of before the first try; none where the service had not listed them yet. */
  let tried: { token: string; machines?: readonly Machine[] } | undefined;

  /** A lost answer makes every later try a refusal, but the list then has a machine more. */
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

    /** What to say when the claim of this code, or the reading of the list after it, has failed. */
    failureOf<const Refusal>(token: string, error: unknown, refusal: Refusal) {
      if (accepted?.token === token) return 'setup_claim_refresh_failed' as const;
      return apiErrorStatus(error) === 401 ? ('pair_auth_expired' as const) : refusal;
    },
  };
}
