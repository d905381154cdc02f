import { apiErrorStatus } from '@/model/failure/apiErrorStatus';

/** The service need not name the machine. */
export interface Claim {
  machineId?: string;
}

/** A code is good for one claim: given again after the service has accepted it, it is not sent. */
export function createPairingClaim(claimPair: (token: string) => Promise<Claim>) {
  let accepted: { token: string; claim: Claim } | undefined;

  return {
    async claim(token: string): Promise<Claim> {
      if (accepted?.token !== token) accepted = { token, claim: await claimPair(token) };
      return accepted.claim;
    },

    /** What to say when the claim of this code, or the reading of the list after it, has failed. */
    failureOf<const Refusal>(token: string, error: unknown, refusal: Refusal) {
      if (accepted?.token === token) return 'setup_claim_refresh_failed' as const;
      return apiErrorStatus(error) === 401 ? ('pair_auth_expired' as const) : refusal;
    },
  };
}
