import { apiPath } from '@/service/http/apiRequests';
import { api, changePublicly } from '@/service/http/httpClient';
import type { GuestNicknameSetup } from '@/service/sign-in/nicknameSetup';

/** The request of a computer's command-line program to be signed in. */
export interface DeviceAuthorizationIntent {
  id: string;
  /** Whether it is too late to approve the request. */
  expired: boolean;
}

/** The id in the link is all that these requests need, so they are sent without tokens and cookies. */
const WITHOUT_COOKIES = { credentials: 'omit' } as const;

export const lookUpIntent = (intentId: string): Promise<DeviceAuthorizationIntent> =>
  api(apiPath`/auth/device-authorizations/${intentId}/public`, WITHOUT_COOKIES);

export const createPairingQr = (intentId: string): Promise<{ token?: string }> =>
  changePublicly(
    (send) =>
      send(
        'POST /auth/device-authorizations/:intentId/qr',
        { intentId },
        undefined,
        WITHOUT_COOKIES,
      ),
    'repeatable',
  );

/** The status is "approved", "expired" or "denied". Any other status means that nobody has decided yet. */
export const pollPairingQr = (intentId: string, token: string): Promise<{ status: string }> =>
  changePublicly(
    (send) =>
      send(
        'POST /auth/device-authorizations/:intentId/qr-status',
        { intentId },
        { token },
        WITHOUT_COOKIES,
      ),
    'repeatable',
  );

/** The service tells whether a computer is approved only to those who have a pairing code of the computer. */
async function isApproved(intentId: string): Promise<boolean> {
  const { token } = await createPairingQr(intentId);
  return !!token && (await pollPairingQr(intentId, token)).status === 'approved';
}

/** `phone` includes the country code. The answer is undefined if it was lost. */
export const approveIntentByPhone = (intentId: string, phone: string, code: string) =>
  changePublicly(
    (send): Promise<{ nicknameSetup?: GuestNicknameSetup | null }> =>
      send(
        'POST /auth/device-authorizations/:intentId/verify-phone',
        { intentId },
        { phone, code },
        WITHOUT_COOKIES,
      ),
    { isMade: () => isApproved(intentId) },
  );
