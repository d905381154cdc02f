import type { AuthUser } from '@/model/account/authUser';
import { isDenied } from '@/model/failure/apiErrorStatus';
import { readSignIn } from '@/model/read/readAuthUser';
import { ApiError } from '@/service/http/apiError';
import { api, changePublicly } from '@/service/http/httpClient';
import { type Outage, outageOf } from '@/service/http/outage';
import { repeatPublicly } from '@/service/http/repeatPublicly';
import { requestTimeoutError } from '@/service/http/requestDeadline';
import { CannotSaveError, ensureCanSave } from '@/service/sign-in/authStorage';
import { useAuthStore } from '@/service/sign-in/authStore';
import {
  getDesktopCredentialBridge,
  loginWithDesktopPhone,
  requestDesktopPhoneCode,
} from '@/service/sign-in/desktopCredentials';
import { getAuthDeviceMetadata } from '@/service/sign-in/installation';
import { noteGuest } from '@/service/sign-in/latestGuest';
import type { GuestNicknameSetup } from '@/service/sign-in/nicknameSetup';

export interface AuthPublicConfig {
  /** If set, the person has to solve a captcha before a code is sent. */
  tencentCaptchaAppId: string | null;
  googleWebClientId: string | null;
  googleIosClientId: string | null;
  googleAndroidClientId: string | null;
  appleEnabled: boolean;
  appleServiceId: string | null;
  appleBundleId: string | null;
}

export function emptyPublicAuthConfig(): AuthPublicConfig {
  return {
    tencentCaptchaAppId: null,
    googleWebClientId: null,
    googleIosClientId: null,
    googleAndroidClientId: null,
    appleEnabled: false,
    appleServiceId: null,
    appleBundleId: null,
  };
}

export async function loadAuthPublicConfig(signal?: AbortSignal): Promise<AuthPublicConfig> {
  const answer = await api<Partial<AuthPublicConfig>>('/auth/public-config', { signal });
  return { ...emptyPublicAuthConfig(), ...answer };
}

export function isPhoneLoginNumberComplete(phone: string): boolean {
  return /^[0-9]{11}$/.test(phone);
}

export function isPhoneLoginCodeComplete(code: string): boolean {
  return /^[0-9]{4,6}$/.test(code);
}

/**
 * Reads the digits of a text. A Chinese keyboard types full-width digits, and a number from the contacts
 * may contain dashes and invisible characters.
 */
const digitsOf = (text: string): string => text.normalize('NFKC').replace(/\D/g, '');

/**
 * Returns the digits of a typed or pasted phone number. The field itself must have no maximum length, because
 * spaces would count too.
 *
 * The country code 86 is removed when the number is complete. A number with another country code keeps its
 * "+", also if the person wrote "00" instead. Without the "+", the number could pass for one with the code 86,
 * which belongs to somebody else.
 *
 * Some people write a 0 before a mobile number, because it was once dialled for other cities. It is removed.
 */
export function readPhoneLoginNumber(text: string): string {
  const digits = digitsOf(text).replace(/^0(?=1)/, '');
  const national = /^(?:00)?860?([1-9]\d{10})$/.exec(digits)?.[1];
  if (national) return national;
  const hasPlus = /^\D*\+/.test(text.normalize('NFKC'));
  if (hasPlus || digits.startsWith('00')) return `+${digits.replace(/^00/, '')}`;
  // The digits are not cut to eleven, because the person may still be typing a number that begins with 86.
  return digits.startsWith('86') ? digits : digits.slice(0, 11);
}

/**
 * Whether a number from `readPhoneLoginNumber` has another country code than 86. False for "+" and "+8", because
 * the person may be about to type "+86".
 */
export const hasForeignCode = (phone: string): boolean => /^\+(?!8?$|86)/.test(phone);

export const readPhoneLoginCode = (text: string): string => digitsOf(text).slice(0, 6);

export const COUNTRY_CODE = '+86';

/** Adds the country code. The form contains numbers without it, but the service needs it. */
export function internationalPhone(phone: string): string {
  return COUNTRY_CODE + phone;
}

/** Shorter than the limit of other requests, because a person waits for the code. */
export const SEND_CODE_TIMEOUT_MS = 8000;

export function createRequestTimeoutSignal(ms = SEND_CODE_TIMEOUT_MS): AbortSignal {
  const controller = new AbortController();
  setTimeout(() => controller.abort(requestTimeoutError()), ms);
  return controller.signal;
}

export interface CaptchaProof {
  ticket: string;
  randstr: string;
}

export async function requestPhoneCode(phone: string, proof?: CaptchaProof): Promise<void> {
  const solved = proof?.ticket && proof.randstr ? proof : {};
  const request = { phone: internationalPhone(phone), ...solved };
  if (getDesktopCredentialBridge()) return requestDesktopPhoneCode(request);
  const signal = createRequestTimeoutSignal();
  await changePublicly(
    (send) => send('POST /auth/send-code', {}, request, { signal }),
    'repeatable',
  );
}

/** Resolves when the sign-in is stored on the disk. */
export async function signInWithPhone(phone: string, code: string): Promise<AuthUser> {
  await ensureCanSave();
  const device = await getAuthDeviceMetadata();
  const request = { phone: internationalPhone(phone), code, ...device };
  const answer = getDesktopCredentialBridge()
    ? await loginWithDesktopPhone(request)
    : await changePublicly(
        (send) => send('POST /auth/verify-code', {}, request),
        // The service knows this installation, and lists it as one device however often it signs in.
        'repeatable',
      );
  const signIn = readSignIn(answer);
  if (!signIn) throw new Error('The sign-in answer is incomplete');
  await useAuthStore.getState().login(signIn.token, signIn.refreshToken, signIn.user);
  return signIn.user;
}

export interface GuestRoomVerification {
  /** Set to open this room without an invitation. */
  scopedRoomId?: string;
  /** Set to accept an invitation to this room. */
  scopedInviteRoomId?: string;
  /** Set to only verify the phone number. The person joins the room later. */
  deferScopedInviteJoin?: boolean;
  /** The person's message to those who approve new members. */
  scopedJoinMessage?: string;
}

export interface GuestRoomAnswer {
  nicknameSetup?: GuestNicknameSetup | null;
  /** The address at which this browser can open the room. */
  scopedPath?: string;
  [field: string]: unknown;
}

/**
 * Gives a browser access to one room, without a sign-in to the account. The answer sets cookies, which give
 * the access.
 */
export function verifyScopedRoom(
  phone: string,
  code: string,
  { scopedRoomId, scopedInviteRoomId, ...options }: GuestRoomVerification,
): Promise<GuestRoomAnswer> {
  const body = {
    phone: internationalPhone(phone),
    code,
    rememberBrowser: false,
    // Empty texts become undefined, so that the JSON text does not contain these fields.
    roomId: scopedInviteRoomId || undefined,
    message: options.scopedJoinMessage?.trim() || undefined,
  };
  const cookies = { credentials: 'include' } as const;
  const verified = repeatPublicly((send): Promise<GuestRoomAnswer> => {
    if (scopedRoomId) {
      const ids = { roomId: scopedRoomId };
      return send('POST /room-browser/:roomId/scoped/verify-phone', ids, body, cookies);
    }
    return options.deferScopedInviteJoin
      ? send('POST /room-invites/scoped/verify-phone', {}, body, cookies)
      : send('POST /room-invites/scoped/verify-phone-and-join', {}, body, cookies);
  });
  // Without a whole answer, the browser may still have got the cookies.
  verified.then(
    () => noteGuest(phone),
    (error) => isDenied(error) || noteGuest(phone),
  );
  return verified;
}

const SEND_FAILURES = {
  failure_too_often: 'error_send_code_rate_limit',
  failure_service: 'error_send_code_service_unavailable',
  failure_no_answer: 'error_send_code_timeout',
  failure_unreachable: 'error_send_code_network',
  failure_unconfirmed: 'failure_unconfirmed',
} as const satisfies Record<Outage, string>;

export function getSendCodeErrorTranslationKey(error: unknown) {
  const outage = outageOf(error);
  return outage ? SEND_FAILURES[outage] : 'error_send_code';
}

const DESKTOP_FAILURES = {
  CREDENTIAL_COMMIT_FAILED: 'desktop_login_credential_commit_failed',
  RATE_LIMITED: 'error_send_code_rate_limit',
} as const;

const VERIFY_FAILURES = {
  review_account_machine_access_forbidden: 'device_auth_review_forbidden',
  login_intent_expired: 'device_auth_expired',
  login_intent_not_found: 'device_auth_invalid',
  login_intent_unavailable: 'device_auth_unavailable',
  invite_required: 'error_invite_required',
  invite_invalid: 'error_invite_invalid',
  invite_expired: 'error_invite_expired',
  invite_exhausted: 'error_invite_exhausted',
  join_message_required: 'room_invite_message_required',
  room_browser_session_limit_reached: 'room_browser_session_limit_reached',
} as const;

export function getVerifyCodeErrorTranslationKey(error: unknown) {
  return (
    lookUp(DESKTOP_FAILURES, textField(error, 'code')) ??
    lookUp(VERIFY_FAILURES, serviceErrorCode(error)) ??
    (error instanceof CannotSaveError ? 'device_cannot_save' : undefined) ??
    outageOf(error) ??
    'error_verify_code'
  );
}

function lookUp<T extends object>(table: T, key: unknown): T[keyof T] | undefined {
  return typeof key === 'string' && Object.hasOwn(table, key) ? table[key as keyof T] : undefined;
}

function textField(value: unknown, name: string): unknown {
  return typeof value === 'object' && value !== null
    ? (value as Record<string, unknown>)[name]
    : undefined;
}

function serviceErrorCode(error: unknown): unknown {
  if (!(error instanceof ApiError)) return undefined;
  try {
    return textField(JSON.parse(error.message), 'error');
  } catch {
    return undefined;
  }
}
