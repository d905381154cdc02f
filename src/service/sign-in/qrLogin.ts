import type { AuthUser } from '@/model/account/authUser';
import { isRecord } from '@/model/value/isRecord';
import { apiPath } from '@/service/http/apiRequests';
import { api, changePublicly } from '@/service/http/httpClient';
import { ensureCanSave } from '@/service/sign-in/authStorage';
import {
  createDesktopQrLogin,
  getDesktopCredentialBridge,
  pollDesktopQrLogin,
} from '@/service/sign-in/desktopCredentials';
import { getAuthDeviceMetadata } from '@/service/sign-in/installation';

export type QrLoginStatus = 'pending' | 'scanned' | 'confirmed' | 'expired';

/** The tokens are present only if the status is "confirmed". */
export interface QrLoginAnswer {
  status: QrLoginStatus;
  token?: string;
  refreshToken?: string;
  user?: AuthUser;
}

/**
 * The text in the QR code. The device that wants to be signed in shows the code, and a signed-in phone
 * scans it.
 */
export const qrLoginDeepLink = (qrId: string): string => `qr:${qrId}`;

/** Asks the service for the id to show as a QR code. A phone that scans the code can sign this device in. */
export async function createQrLogin(): Promise<string> {
  await ensureCanSave();
  const device = await getAuthDeviceMetadata();
  const { qrId } = getDesktopCredentialBridge()
    ? await createDesktopQrLogin({ installationId: device.installationId })
    : await changePublicly(
        (send): Promise<{ qrId?: string }> => send('POST /auth/qr/create', {}, device),
        'repeatable',
      );
  if (!qrId) throw new Error('The answer has no QR id');
  return qrId;
}

export function pollQrLogin(qrId: string): Promise<QrLoginAnswer> {
  return getDesktopCredentialBridge()
    ? pollDesktopQrLogin(qrId)
    : api(apiPath`/auth/qr/status/${qrId}`);
}

/** If a sign-in fails, these codes are shown to the person, who can then report them. */
const FAILURE_CODES: readonly unknown[] = [
  'CREDENTIAL_COMMIT_FAILED',
  'UNAVAILABLE',
  'WRITE_FAILED',
  'INVALID_AUTH_RESPONSE',
  'QR_STATUS_REJECTED',
  'AUTH_OPERATION_SUPERSEDED',
  'NO_ACTIVE_ACCOUNT',
];

export function qrLoginFailureCode(error: unknown): string {
  const code = isRecord(error) && error.code;
  return typeof code === 'string' && FAILURE_CODES.includes(code) ? code : 'QR_LOGIN_FAILED';
}
