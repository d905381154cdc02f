import { isMachineOwner } from '@/machines/presence/machineOwnership';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import type { Machine } from '@/model/machine/machine';
import { listedMachines } from '@/model/stores/machinesStore';

/** The service's answer to a claimed code. It doesn't always name the machine. */
export interface Claim {
  machineId?: string;
}

interface Calls {
  claimPair(token: string): Promise<Claim>;
  reloadMachines(): Promise<Machine[]>;
}

/** Claims pairing codes. A code works only once, so it is not sent again after it has worked. */
export function createPairingClaim({ claimPair, reloadMachines }: Calls) {
  let accepted: { token: string; claim: Claim } | undefined;
  /**
   * The code that was sent last, and the machines from before its first attempt. These are undefined if the
   * list of machines was not loaded yet.
   */
  let attempted: { token: string; machines?: readonly Machine[] } | undefined;

  /**
   * If the answer to a claim was lost, the service refuses the code at the next attempt. A new machine in
   * the list then shows that the claim has worked.
   */
  async function findClaimedMachine(): Promise<Claim | undefined> {
    const before = attempted?.machines;
    const machines = before && (await reloadMachines().catch(() => before));
    const found = machines?.find(
      (machine) => isMachineOwner(machine) && !before?.some(({ id }) => id === machine.id),
    );
    return found && { machineId: found.id };
  }

  return {
    async claim(token: string): Promise<Claim> {
      if (accepted?.token === token) return accepted.claim;
      if (attempted?.token !== token) attempted = { token, machines: listedMachines() };
      const claim = await claimPair(token).catch(async (error) => {
        // 401 means that the sign-in has expired, so the service has not claimed the code.
        const found = apiErrorStatus(error) === 401 ? undefined : await findClaimedMachine();
        if (!found) throw error;
        return found;
      });
      accepted = { token, claim };
      return claim;
    },

    /** The error to show after a failure. If the code is claimed already, only loading the list has failed. */
    failureOf<const Refusal>(token: string, error: unknown, refusal: Refusal) {
      if (accepted?.token === token) return 'setup_claim_refresh_failed' as const;
      return apiErrorStatus(error) === 401 ? ('pair_auth_expired' as const) : refusal;
    },
  };
}
