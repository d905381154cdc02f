import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useAuthStore } from '@/service/authStore';
import { useNicknamePrompt } from '@/service/nicknameSetup';
import { createPhoneLoginForm, type PhoneLoginOptions } from '@/sign-in/phoneLoginForm';

const service = vi.fn<(url: string, request: RequestInit) => Promise<Response>>();
const replaceRoute = vi.fn<(path: string) => void>();
const user = { id: 'ada', name: 'Ada', nameSetupRequired: true };

/** What was asked of the service: path and body. */
const requests = () =>
  service.mock.calls.map(([url, { body }]) => [
    new URL(url).pathname.replace(/^\/api/, ''),
    JSON.parse(String(body)),
  ]);
const answers = (body: unknown, status = 200) =>
  service.mockResolvedValueOnce(new Response(JSON.stringify(body), { status }));

let unmount = () => {};
function filledForm(options: PhoneLoginOptions = {}, code = '1234') {
  const form = createPhoneLoginForm({
    options: () => options,
    translate: (key) => key,
    replaceRoute,
  });
  unmount = form.mount();
  form.store.setState({ phone: '13800138000', code });
  return form;
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', service);
  service.mockReset();
  replaceRoute.mockReset();
});
afterEach(async () => {
  unmount();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  useNicknamePrompt.getState().prompt?.finish();
  await useAuthStore.getState().logout();
});

test('a sent code blocks the next one for a minute', async () => {
  const form = filledForm();
  answers({});
  await Promise.all([form.handleSendCode(), form.handleSendCode()]);
  await form.handleSendCode();
  expect(requests()).toEqual([['/auth/send-code', { phone: '+8613800138000' }]]);
  expect(form.store.getState()).toMatchObject({ countdown: 60, sendingCode: false, error: '' });

  await vi.advanceTimersByTimeAsync(59_000);
  expect(form.store.getState().countdown).toBe(1);
  await vi.advanceTimersByTimeAsync(5_000);
  expect(form.store.getState().countdown).toBe(0);
});

test('a code request is given up after 8 seconds', async () => {
  const form = filledForm();
  service.mockReturnValueOnce(new Promise(() => {}));
  const sending = form.handleSendCode();
  await vi.advanceTimersByTimeAsync(7_999);
  expect(form.store.getState()).toMatchObject({ sendingCode: true, error: '' });
  await vi.advanceTimersByTimeAsync(1);
  await sending;
  expect(form.store.getState()).toMatchObject({
    sendingCode: false,
    error: 'error_send_code_timeout',
    countdown: 0,
  });
});

test('with a captcha nothing is requested before it is solved', async () => {
  const form = filledForm({ captchaAppId: 'c1' });
  await form.handleSendCode();
  expect(form.store.getState().captchaVisible).toBe(true);
  expect(service).not.toHaveBeenCalled();

  answers({});
  await form.handleCaptchaVerified('t1', 'x1');
  expect(requests()).toEqual([
    ['/auth/send-code', { phone: '+8613800138000', ticket: 't1', randstr: 'x1' }],
  ]);
});

test('an accepted code signs in, leads on and asks for a nickname', async () => {
  const form = filledForm({ redirectTo: '/account-security' });
  answers({ token: 'a1', refreshToken: 'r1', user });
  await form.handleLogin();

  const uuid = expect.stringMatching(/^[0-9a-f-]{36}$/);
  expect(requests()).toEqual([
    [
      '/auth/verify-code',
      {
        phone: '+8613800138000',
        code: '1234',
        platform: 'android',
        deviceName: 'Android App',
        installationId: uuid,
      },
    ],
  ]);
  expect(useAuthStore.getState()).toMatchObject({ token: 'a1', refreshToken: 'r1', user });
  expect(replaceRoute.mock.calls).toEqual([['/account-security']]);
  expect(useNicknamePrompt.getState().prompt).toMatchObject({ name: 'Ada', accountId: 'ada' });
});

test.each([
  [{ error: 'invite_expired' }, 400, 'error_invite_expired'],
  [{}, 200, 'error_verify_code'],
])('the answer %j (%i) signs nobody in', async (body, status, error) => {
  const form = filledForm();
  answers(body, status);
  await form.handleLogin();
  expect(form.store.getState()).toMatchObject({ error, loading: false, code: '1234' });
  expect(useAuthStore.getState().isAuthenticated).toBe(false);
  expect(replaceRoute).not.toHaveBeenCalled();
});

test.each(['123', '1234567', '12a4'])('the code %s is not sent', async (code) => {
  await filledForm({}, code).handleLogin();
  expect(service).not.toHaveBeenCalled();
});

test('proving an identity empties the code and leads nowhere', async () => {
  const verifyIdentity = vi.fn(async () => {});
  const form = filledForm({ verifyIdentity });
  await form.handleLogin();
  expect(verifyIdentity).toHaveBeenCalledWith('+8613800138000', '1234');
  expect(form.store.getState().code).toBe('');
  expect(replaceRoute).not.toHaveBeenCalled();
});

test.each([
  [{ scopedRoomId: 'a/b' }, '/room-browser/a%2Fb/scoped/verify-phone', {}, '/spaces/a%2Fb'],
  [
    { deferScopedInviteJoin: true, scopedInviteRoomId: 'r1' },
    '/room-invites/scoped/verify-phone',
    { roomId: 'r1' },
    '/(main)',
  ],
  [
    { scopedJoinMessage: ' hi ' },
    '/room-invites/scoped/verify-phone-and-join',
    { message: 'hi' },
    '/(main)',
  ],
])('a room opens to this browser: %j', async (options, path, fields, target) => {
  const onScopedAttempt = vi.fn();
  const form = filledForm({ ...options, verifyScopedRoom: true, onScopedAttempt });
  answers({});
  await form.handleLogin();
  expect(requests()).toEqual([
    [path, { phone: '+8613800138000', code: '1234', rememberBrowser: false, ...fields }],
  ]);
  expect(service.mock.lastCall?.[1].credentials).toBe('include');
  expect(onScopedAttempt).toHaveBeenCalledOnce();
  expect(replaceRoute.mock.calls).toEqual([[target]]);
});
