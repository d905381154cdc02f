import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import { type ApiRequest, api } from '@/service/http/httpClient';
import type { GuestNicknameSetup } from '@/service/sign-in/nicknameSetup';

/** The request of a computer's command-line program to be signed in. */
export interface DeviceAuthorizationIntent {
  id: string;
  /** Whether it is too late to approve the request. */
  expired: boolean;
}

/** The id in the link is all that these requests need, so they are sent without tokens and cookies. */
function ask<T>(intentId: string, action: string, request?: ApiRequest): Promise<T> {
  const path = apiPath`/auth/device-authorizations/${intentId}/${action}`;
  return api(path, { ...request, credentials: 'omit' });
}

export const lookUpIntent = (intentId: string) =>
  ask<DeviceAuthorizationIntent>(intentId, 'public');

/** `phone` includes the country code. */
export const approveIntentByPhone = (intentId: string, phone: string, code: string) =>
  ask<{ nicknameSetup?: GuestNicknameSetup | null }>(
    intentId,
    'verify-phone',
    jsonRequest('POST', { phone, code }),
  );

export const createPairingQr = (intentId: string) =>
  ask<{ token?: string }>(intentId, 'qr', { method: 'POST' });

/** The status is "approved", "expired" or "denied". Any other status means that nobody has decided yet. */
export const pollPairingQr = (intentId: string, token: string) =>
  ask<{ status: string }>(intentId, 'qr-status', jsonRequest('POST', { token }));
