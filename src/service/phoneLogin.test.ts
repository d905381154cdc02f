/*
 * Checks which text key is chosen when a login code could not be sent or was not accepted.
 */
import { expect, test } from 'vitest';
import { ApiError } from '@/service/apiError';
import {
  getSendCodeErrorTranslationKey,
  getVerifyCodeErrorTranslationKey,
} from '@/service/phoneLogin';
import { requestTimeoutError } from '@/service/requestDeadline';

// The status of an `ApiError` outweighs its message, so "timeout" with 503 and "offline" with 400
// don't lead to the keys for a timeout or the network. Other errors are told apart by name or
// message.
test.each([
  [new ApiError(429, ''), 'error_send_code_rate_limit'],
  [new ApiError(503, 'timeout'), 'error_send_code_service_unavailable'],
  [new ApiError(400, 'offline'), 'error_send_code'],
  [requestTimeoutError(), 'error_send_code_timeout'],
  [new Error('The operation was Aborted'), 'error_send_code_timeout'],
  [new TypeError('Failed to fetch'), 'error_send_code_network'],
  [new TypeError('Network request failed'), 'error_send_code_network'],
  ['odd', 'error_send_code'],
])('no code was sent because of %s', (error, key) => {
  expect(getSendCodeErrorTranslationKey(error)).toBe(key);
});

// The error code is taken from the JSON body of an `ApiError`, but not from the same JSON in a
// plain `Error`. "toString" is a name that plain objects inherit, so it must not count as a known
// code. The body "null" is valid JSON without any fields.
test.each([
  [new ApiError(400, '{"error":"invite_expired"}'), 'error_invite_expired'],
  [new ApiError(403, '{"error":"login_intent_not_found"}'), 'device_auth_invalid'],
  [new ApiError(400, '{"error":"toString"}'), 'error_verify_code'],
  [new ApiError(400, 'null'), 'error_verify_code'],
  [new ApiError(400, 'Bad code'), 'error_verify_code'],
  [{ code: 'CREDENTIAL_COMMIT_FAILED' }, 'desktop_login_credential_commit_failed'],
  [new Error('{"error":"invite_expired"}'), 'error_verify_code'],
  [null, 'error_verify_code'],
])('a code was not accepted because of %s', (error, key) => {
  expect(getVerifyCodeErrorTranslationKey(error)).toBe(key);
});
