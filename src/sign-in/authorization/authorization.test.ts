/*
 * Runs the authorization request and the QR watcher against a scripted service, and checks the
 * states that they pass through. `watched` scripts the creation of a code and starts the watcher
 * at once, so a test sets up the answers to the status requests before it calls `watched`. The
 * polling tests then step the clock by hand, which makes the pauses exact to the millisecond.
 */
import { expect, test, vi } from 'vitest';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useNicknamePrompt } from '@/service/sign-in/nicknameSetup';
import { scriptedService } from '@/service/testing/scriptedService';
import { createAuthorizationRequest } from '@/sign-in/authorization/authorizationRequest';
import { watchPairingQr } from '@/sign-in/authorization/pairingQr';

const service = scriptedService();
const intent = '/auth/device-authorizations/i1';
const CREATE = `POST ${intent}/qr`;
const STATUS = `POST ${intent}/qr-status`;
/**
 * Counts requests when they are sent, so one whose answer is still to come is included.
 */
const polls = () => service.names().filter((name) => name === STATUS).length;

// Without an id, the request fails before it asks the service, so the 200 in the first row plays
// no part.
test.each([
  [undefined, {}, 200, { phase: 'failed', reason: 'device_auth_invalid' }],
  ['i1', {}, 404, { phase: 'failed', reason: 'device_auth_unavailable' }],
  ['i1', { id: 'i1', expired: true }, 200, { phase: 'expired' }],
  ['i1', { id: 'i1', expired: false }, 200, { phase: 'open', intentId: 'i1' }],
])('a link to %s, answered %j with %i, shows %j', async (intentId, body, status, state) => {
  service.answer(`GET ${intent}/public`, body, status);
  const request = createAuthorizationRequest(intentId);
  await request.load();
  expect(request.getState()).toEqual(state);
});

test('a phone code approves the computer, then asks for a nickname, and does not sign in this device', async () => {
  await useAuthStore.getState().login('a1', 'r1', { id: 'ada', name: 'Ada' });
  const request = createAuthorizationRequest('i1');
  // The refusal must reach the caller and leave the phase alone: `approveByPhone` marks the
  // approval only after the service has accepted the code.
  service.answerOnce(`POST ${intent}/verify-phone`, {}, 401);
  await expect(request.approveByPhone('+8613800138000', '1111')).rejects.toThrow();
  expect(request.getState().phase).not.toBe('approved');

  service.answer(`POST ${intent}/verify-phone`, { nicknameSetup: { name: 'Guest', token: 'n' } });
  // Not awaited, because the call goes on to the nickname offer after the approval, and the test
  // looks at both while the prompt is up.
  void request.approveByPhone('+8613800138000', '1234');
  await vi.waitFor(() => expect(useNicknamePrompt.getState().prompt?.name).toBe('Guest'));
  expect(request.getState().phase).toBe('approved');

  expect(service.calls().at(-1)?.[1]).toEqual({ phone: '+8613800138000', code: '1234' });
  // The session `a1` belongs to this device and must not travel with the approval of another one.
  expect(service.requests[1]?.request.credentials).toBe('omit');
  expect(service.requests[1]?.request.headers).not.toHaveProperty('Authorization');
  expect(useAuthStore.getState().token).toBe('a1');
});

function watched() {
  const onApproved = vi.fn();
  const qr = watchPairingQr('i1', onApproved);
  service.answerOnce(CREATE, { token: 't1' });
  // Not awaited, since `start` resolves only after the first status request, whose answer may need
  // the clock to move.
  void qr.start();
  return { ...qr, onApproved, state: qr.getState };
}

test('the state is requested at once, and again 2 seconds after each answer', async () => {
  // The first answer takes 5000 ms and the pause after it 2000, so the second request is due at
  // 7000 ms and not at 6999.
  service.answerOnce(STATUS, { status: 'pending' }, 200, 5000);
  service.answer(STATUS, { status: 'approved' });
  const { state, onApproved } = watched();

  await vi.advanceTimersByTimeAsync(0);
  expect(state().text).toBe('pair:t1');
  expect(service.calls()).toEqual([[CREATE], [STATUS, { token: 't1' }]]);
  await vi.advanceTimersByTimeAsync(6999);
  expect(polls()).toBe(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(polls()).toBe(2);

  // `approved` sets no further timer, so the count stays at 2.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(polls()).toBe(2);
  expect(onApproved).toHaveBeenCalledOnce();
});

test.each([
  [{ status: 'expired' }, 200, 'device_auth_expired'],
  [{ status: 'denied' }, 200, 'device_auth_expired'],
  [{}, 500, 'device_auth_unavailable'],
])(
  'the answer %j with %i removes the code, and a retry creates a new one',
  async (body, status, failure) => {
    service.answerOnce(STATUS, body, status);
    const { state, start } = watched();
    await vi.advanceTimersByTimeAsync(30_000);
    expect(state()).toEqual({ text: '', failure });
    expect(polls()).toBe(1);

    service.answer(CREATE, { token: 't2' });
    await start();
    expect(state()).toEqual({ text: 'pair:t2', failure: null });
  },
);

// The answer takes 1000 ms. At 500 the panel closes while the request is under way, and at 1500
// during the pause before the request due at 3000.
test.each([500, 1500])(
  'if the panel closes after %i ms, no further state is requested and no answer is used',
  async (ms) => {
    service.answerOnce(STATUS, { status: 'pending' }, 200, 1000);
    const { stop } = watched();
    await vi.advanceTimersByTimeAsync(ms);
    stop();
    await vi.advanceTimersByTimeAsync(30_000);
    expect(polls()).toBe(1);
  },
);
