import { expect, test } from 'vitest';
import { NoAnswerError } from '@/model/failure/noAnswer';
import { ApiError } from '@/service/http/apiError';
import { requestTimeoutError } from '@/service/http/requestDeadline';
import {
  getSendCodeErrorTranslationKey,
  getVerifyCodeErrorTranslationKey,
  hasForeignCode,
  isPhoneLoginNumberComplete,
  readPhoneLoginCode,
  readPhoneLoginNumber,
  verifyScopedRoom,
} from '@/service/sign-in/phoneLogin';
import { scriptedService } from '@/service/testing/scriptedService';

const service = scriptedService();

test.each([
  ['138 0013-8000', '13800138000'],
  ['+86 138 0013 8000', '13800138000'],
  ['0086-138-0013-8000', '13800138000'],
  ['（＋８６）１３８　００１３－８０００', '13800138000'],
  ['\u202d+86\u00a0138\u20110013\u20118000\u202c', '13800138000'],
  ['138001380009', '13800138000'],
  ['0138 0013 8000', '13800138000'],
  ['+86 (0)138 0013 8000', '13800138000'],
  ['18612345678', '18612345678'],
  // If these digits were cut to eleven, they would be another person's number.
  ['86 138 0013 800', '861380013800'],
  ['+86 138 0013 80009', '+86138001380009'],
])('the text %j becomes %s in the field for the phone number', (text, number) => {
  expect(readPhoneLoginNumber(text)).toBe(number);
});

test.each([
  ['+1 415 555 0100', '+1'],
  ['001 415 555 0100', '001'],
  ['＋852 5123 4567', '＋85'],
  ['+86 138 0013 8000', null],
  ['138 0013 8000', null],
  ['0138 0013 8000', null],
  ['+86 0138 0013 8000', null],
])('the country code of %j is refused from %j on, also if it is typed', (text, refused) => {
  let phone = '';
  let typed = '';
  for (const letter of text) {
    phone = readPhoneLoginNumber(phone + letter);
    typed += letter;
    expect(hasForeignCode(phone)).toBe(refused !== null && typed.startsWith(refused));
  }
  expect(phone).toBe(readPhoneLoginNumber(text));
  expect(isPhoneLoginNumberComplete(phone)).toBe(refused === null);
});

test('only the first six digits of a pasted code are used', () => {
  expect(readPhoneLoginCode('验证码：１２３ 456，5 分钟内有效')).toBe('123456');
});

test.each([
  [new ApiError(429, ''), 'error_send_code_rate_limit'],
  [new ApiError(503, 'timeout'), 'error_send_code_service_unavailable'],
  [new ApiError(400, 'offline'), 'error_send_code'],
  [requestTimeoutError(), 'error_send_code_timeout'],
  [new NoAnswerError('fetch failed: Unable to resolve host'), 'error_send_code_network'],
  ['odd', 'error_send_code'],
])('if no code was sent because of %s, the text is %s', (error, key) => {
  expect(getSendCodeErrorTranslationKey(error)).toBe(key);
});

test.each([
  [new ApiError(400, '{"error":"invite_expired"}'), 'error_invite_expired'],
  [new ApiError(403, '{"error":"login_intent_not_found"}'), 'device_auth_invalid'],
  [new ApiError(400, '{"error":"toString"}'), 'error_verify_code'],
  [new ApiError(400, 'null'), 'error_verify_code'],
  [new ApiError(400, 'Bad code'), 'error_verify_code'],
  [{ code: 'CREDENTIAL_COMMIT_FAILED' }, 'desktop_login_credential_commit_failed'],
  [new Error('{"error":"invite_expired"}'), 'error_verify_code'],
  [new ApiError(429, ''), 'failure_too_often'],
  [new ApiError(502, '<html>'), 'failure_service'],
  [new ApiError(503, '{"error":"login_intent_unavailable"}'), 'device_auth_unavailable'],
  [requestTimeoutError(), 'failure_no_answer'],
  [new NoAnswerError('fetch failed: Unable to resolve host'), 'failure_unreachable'],
  [null, 'error_verify_code'],
])('if a code was refused because of %s, the text is %s', (error, key) => {
  expect(getVerifyCodeErrorTranslationKey(error)).toBe(key);
});

test('a code that the service refuses is sent only once', async () => {
  const verify = 'POST /room-browser/r/scoped/verify-phone';
  service.answer(verify, { error: 'wrong_code' }, 403);
  await expect(verifyScopedRoom('13800138000', '123456', { scopedRoomId: 'r' })).rejects.toThrow(
    'wrong_code',
  );
  expect(service.names()).toEqual([verify]);
});
