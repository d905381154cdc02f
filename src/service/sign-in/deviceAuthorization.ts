import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import { type ApiRequest, api } from '@/service/http/httpClient';
import type { GuestNicknameSetup } from '@/service/sign-in/nicknameSetup';

/** A computer's command-line client that waits to be signed in. */
export interface DeviceAuthorizationIntent {
  id: string;
  /** It can no longer be approved. */
  expired: boolean;
}

/** These requests need only the link, so they are sent without tokens and cookies. */
function ask<T>(intentId: string, action: string, request?: ApiRequest): Promise<T> {
  const path = apiPath`/auth/device-authorizations/${intentId}/${action}`;
  return api(path, { ...request, credentials: 'omit' });
}

export const lookUpIntent = (intentId: string) =>
  ask<DeviceAuthorizationIntent>(intentId, 'public');

/** `phone` has its country code. */
export const approveIntentByPhone = (intentId: string, phone: string, code: string) =>
  ask<{ nicknameSetup?: GuestNicknameSetup | null }>(
    intentId,
    'verify-phone',
    jsonRequest('POST', { phone, code }),
  );

export const createPairingQr = (intentId: string) =>
  ask<{ token?: string }>(intentId, 'qr', { method: 'POST' });

/** "approved", "expired" or "denied"; any other status means that nobody has answered yet. */
export const pollPairingQr = (intentId: string, token: string) =>
  ask<{ status: string }>(intentId, 'qr-status', jsonRequest('POST', { token }));
