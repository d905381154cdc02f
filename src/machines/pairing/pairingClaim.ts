import { SIGN_IN_TOKEN } from '@/machines/pairing/machineCode';
import { isUnconfirmed } from '@/model/failure/unconfirmedChange';
import { isMachineAccountUnauthorized } from '@/sync/account/clients/machineAccountClient';

/** The service's answer to a claimed code. It doesn't always name the machine. */
export interface Claim {
  machineId?: string;
}

/** Claims pairing codes. A code works only once, so it is not sent again after it has worked. */
export function createPairingClaim(claimPair: (token: string) => Promise<Claim>) {
  let accepted: { token: string; claim: Claim } | undefined;

  return {
    async claim(token: string): Promise<Claim> {
      if (accepted?.token !== token) accepted = { token, claim: await claimPair(token) };
      return accepted.claim;
    },

    /** The error to show after a failure. If the code is claimed already, only loading the list has failed. */
    failureOf<const Refusal>(token: string, error: unknown, refusal: Refusal) {
      if (accepted?.token === token) return 'setup_claim_refresh_failed' as const;
      if (isUnconfirmed(error)) {
        return SIGN_IN_TOKEN.test(token) ? 'device_sign_in_unconfirmed' : 'failure_unconfirmed';
      }
      return isMachineAccountUnauthorized(error) ? ('pair_auth_expired' as const) : refusal;
    },
  };
}
