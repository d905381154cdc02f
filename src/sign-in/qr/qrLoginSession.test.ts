import { expect, test, vi } from 'vitest';
import { keyValue } from '@/platform/keyValue';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useNicknamePrompt } from '@/service/sign-in/nicknameSetup';
import { qrLoginFailureCode } from '@/service/sign-in/qrLogin';
import { scriptedService } from '@/service/testing/scriptedService';
import { canShowQrLogin, createQrLoginSession } from '@/sign-in/qr/qrLoginSession';

const service = scriptedService();
const CREATE = 'POST /auth/qr/create';
const STATUS = 'GET /auth/qr/status/q1';
const user = { id: 'ada', name: 'Ada', nameSetupRequired: true };
const confirmed = { status: 'confirmed', token: 'a1', refreshToken: 'r1', user };
const polls = () => service.names().filter((name) => name === STATUS).length;

async function shown() {
  const onSignedIn = vi.fn();
  const session = createQrLoginSession(onSignedIn);
  service.answerOnce(CREATE, { qrId: 'q1' });
  await session.createQr();
  return { ...session, onSignedIn, state: session.getState };
}

test('the state of the code is requested every 3 seconds until it is confirmed, and then signs the device in', async () => {
  const { state, onSignedIn } = await shown();
  service.answerOnce(STATUS, { status: 'scanned' });
  service.answerOnce(STATUS, { status: 'confirmed' });
  service.answer(STATUS, confirmed);

  await vi.advanceTimersByTimeAsync(2999);
  expect(polls()).toBe(0);
  await vi.advanceTimersByTimeAsync(1);
  expect(state().qrStatus).toBe('scanned');

  await vi.advanceTimersByTimeAsync(30_000);
  expect(polls()).toBe(3);
  expect(useAuthStore.getState()).toMatchObject({ token: 'a1', user });
  expect(useNicknamePrompt.getState().prompt?.accountId).toBe('ada');
  expect(onSignedIn).toHaveBeenCalledOnce();
});

test.each([
  [{ status: 'expired' }, 200, { qrStatus: 'expired', failure: null }],
  [{}, 404, { failure: 'qr_login_failed', failureCode: 'QR_LOGIN_FAILED' }],
])(
  'after the answer %j with %i, no state is requested until a new code is created',
  async (body, status, ended) => {
    const { state, createQr } = await shown();
    service.answer(STATUS, body, status);
    await vi.advanceTimersByTimeAsync(30_000);
    expect(polls()).toBe(1);
    expect(state()).toMatchObject(ended);

    service.answer(CREATE, { qrId: 'q2' });
    await createQr();
    expect(state()).toMatchObject({ qrId: 'q2', qrStatus: 'pending', failure: null });
    await vi.advanceTimersByTimeAsync(3000);
    expect(service.names().at(-1)).toBe('GET /auth/qr/status/q2');
  },
);

test('a slow request is not repeated, and its answer signs nobody in after the screen was left', async () => {
  const { stop } = await shown();
  service.answer(STATUS, confirmed, 200, 10_000);
  await vi.advanceTimersByTimeAsync(12_000);
  stop();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(polls()).toBe(1);
  expect(useAuthStore.getState().isAuthenticated).toBe(false);
});

test('if no code can be created, the person is told and no state is requested', async () => {
  const session = createQrLoginSession(() => {});
  service.answer(CREATE, {}, 503);
  await session.createQr();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(session.getState().failure).toBe('error_create_qr');
  expect(service.names()).toEqual([CREATE]);
});

test('no code is created on a full disk, where the sign-in could not be saved', async () => {
  const write = vi.spyOn(keyValue, 'setItem').mockRejectedValue(new Error('QuotaExceededError'));
  const session = createQrLoginSession(() => {});
  void session.createQr();
  await vi.advanceTimersByTimeAsync(200);
  write.mockRestore();
  expect(session.getState().failure).toBe('device_cannot_save');
  expect(service.names()).toEqual([]);
});

test.each([
  [{ code: 'UNAVAILABLE' }, 'UNAVAILABLE'],
  [Object.assign(new Error('refused'), { code: 'WRITE_FAILED' }), 'WRITE_FAILED'],
  [{ code: 'ECONNRESET' }, 'QR_LOGIN_FAILED'],
  [null, 'QR_LOGIN_FAILED'],
])('the failure %j is reported as %s', (error, code) => {
  expect(qrLoginFailureCode(error)).toBe(code);
});

test.each([
  ['android', 1280, true, false],
  ['web', 767, false, false],
  ['web', 768, false, true],
  ['web', 400, true, true],
])('on %s at %i px, compact %s, the QR tab is offered: %s', (platform, width, compact, offered) => {
  expect(canShowQrLogin(platform, width, compact)).toBe(offered);
});
