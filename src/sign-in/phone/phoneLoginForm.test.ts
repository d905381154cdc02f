/*
 * Drives the phone sign-in form without a screen, and checks the requests it sends, its state and
 * the page it opens. `filledForm` creates and starts a form with a number and a code, and leaves
 * its `stop` in `unmount` for `afterEach`. The form may ask for its configuration early, so tests
 * that depend on the first answer script it before they call `filledForm`. `sent` leaves these
 * configuration requests out, so an empty list means that no code was requested or checked.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { keyValue } from '@/platform/keyValue';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useNicknamePrompt } from '@/service/sign-in/nicknameSetup';
import { scriptedService } from '@/service/testing/scriptedService';
import { createPhoneLoginForm, type PhoneLoginOptions } from '@/sign-in/phone/phoneLoginForm';

const service = scriptedService();
const replaceRoute = vi.fn<(path: string) => void>();
const user = { id: 'ada', name: 'Ada', nameSetupRequired: true };

const CONFIG = 'GET /auth/public-config';
const SEND = 'POST /auth/send-code';
const VERIFY = 'POST /auth/verify-code';

/** The requests of the form, apart from those for its configuration. */
const sent = () => service.calls().filter(([name]) => name !== CONFIG);

/**
 * Holds only the latest form's `stop`, so a test that creates two forms has to stop the first one
 * itself.
 */
let unmount = () => {};
function filledForm(options: PhoneLoginOptions = {}, code = '1234') {
  const form = createPhoneLoginForm({
    options: () => options,
    replaceRoute,
  });
  form.start();
  unmount = form.stop;
  // Typed without the country code; the requests are expected to carry `+8613800138000`.
  form.setPhone('13800138000');
  form.setCode(code);
  return form;
}

// A test may have stopped its form already, so `stop` has to bear a second call. The route mock is
// shared, and the reset keeps its calls from counting in the next test.
afterEach(() => {
  unmount();
  replaceRoute.mockReset();
});

test('a sent code blocks the next one for a minute', async () => {
  const form = filledForm();
  // The second call starts while the first is under way, and the third comes during the countdown.
  // Of the three, only one may send a request.
  await Promise.all([form.handleSendCode(), form.handleSendCode()]);
  await form.handleSendCode();
  expect(sent()).toEqual([[SEND, { phone: '+8613800138000' }]]);
  expect(form.getState()).toMatchObject({ countdown: 60, sendingCode: false, error: '' });

  // 60 − 59 leaves 1. The 5 seconds after that go past the end, and the countdown must stop at 0,
  // not at −4.
  await vi.advanceTimersByTimeAsync(59_000);
  expect(form.getState().countdown).toBe(1);
  await vi.advanceTimersByTimeAsync(5_000);
  expect(form.getState().countdown).toBe(0);
});

test('the wait for another code goes on while the phone sleeps, also if its clock is put back', async () => {
  const form = filledForm();
  await form.handleSendCode();
  // The clock jumps by 40 seconds without any timer running, as during sleep. After one more
  // second, 41 have gone, and 60 − 41 = 19.
  vi.setSystemTime(Date.now() + 40_000);
  await vi.advanceTimersByTimeAsync(1000);
  expect(form.getState().countdown).toBe(19);
  // With 19 seconds left, the clock goes back an hour. A wait worked out from the clock alone
  // would now last more than an hour, but it must be over within the next 59 seconds.
  vi.setSystemTime(Date.now() - 3_600_000);
  await vi.advanceTimersByTimeAsync(59_000);
  expect(form.getState().countdown).toBe(0);
});

test('a code request is given up after 8 seconds', async () => {
  const form = filledForm();
  // The answer would take 60 seconds, so what ends the request at 8 is the form's own limit. No
  // countdown follows, as no code is known to have been sent.
  service.answer(SEND, {}, 200, 60_000);
  const sending = form.handleSendCode();
  await vi.advanceTimersByTimeAsync(7_999);
  expect(form.getState()).toMatchObject({ sendingCode: true, error: '' });
  await vi.advanceTimersByTimeAsync(1);
  await sending;
  expect(form.getState()).toMatchObject({
    sendingCode: false,
    error: 'error_send_code_timeout',
    countdown: 0,
  });
});

test('if a captcha is required, no code is requested before it is solved', async () => {
  service.answer(CONFIG, { tencentCaptchaAppId: 'c1' });
  const form = filledForm();
  // This resolves without a request for a code: the captcha comes first, and
  // `handleCaptchaVerified` then sends the request with the ticket and `randstr`.
  await form.handleSendCode();
  expect(form.getState().captchaVisible).toBe(true);
  expect(sent()).toEqual([]);

  await form.handleCaptchaVerified('t1', 'x1');
  expect(sent()).toEqual([[SEND, { phone: '+8613800138000', ticket: 't1', randstr: 'x1' }]]);
});

test.each([
  ['failed', 503, 0],
  ['is still under way', 200, 15_000],
])(
  'the captcha’s id is requested again when the first request for it %s',
  async (_, status, afterMs) => {
    // `answerOnce` covers only the first configuration request. After the 10 ms below, it has
    // either failed or still has almost 15 seconds to go, so `c1` can only come from a second
    // request.
    service.answerOnce(CONFIG, {}, status, afterMs);
    service.answer(CONFIG, { tencentCaptchaAppId: 'c1' });
    const form = filledForm();
    await vi.advanceTimersByTimeAsync(10);
    await form.handleSendCode();
    expect(form.getState()).toMatchObject({ captchaAppId: 'c1', captchaVisible: true });
    expect(sent()).toEqual([]);
  },
);

test('if the service does not say whether a captcha is required, a code is requested after 8 seconds, and the next attempt asks the service again', async () => {
  // At 60 seconds, this answer comes far too late for the 8 that the form is willing to wait.
  service.answer(CONFIG, {}, 200, 60_000);
  service.answerOnce(SEND, { error: 'captcha_required' }, 400);
  const form = filledForm();
  const sending = form.handleSendCode();
  await vi.advanceTimersByTimeAsync(7_999);
  // The form already counts as sending while it waits for the configuration, though no code has
  // been requested.
  expect([form.getState().sendingCode, sent()]).toEqual([true, []]);
  await vi.advanceTimersByTimeAsync(1);
  await sending;
  expect(form.getState()).toMatchObject({ sendingCode: false, error: 'error_send_code' });

  // The refused attempt must not settle the question: the next one has to ask again to learn of
  // `c1`.
  service.answer(CONFIG, { tencentCaptchaAppId: 'c1' });
  await form.handleSendCode();
  expect(form.getState()).toMatchObject({ captchaVisible: true, error: '' });
});

test('after a refused request for a code, the next attempt shows the captcha that is now required', async () => {
  const form = filledForm();
  // Lets the first configuration request finish before the answer changes, so that only a later
  // request can bring `c1`.
  await vi.advanceTimersByTimeAsync(10);
  service.answer(CONFIG, { tencentCaptchaAppId: 'c1' });
  service.answerOnce(SEND, { error: 'captcha_required' }, 400);
  await form.handleSendCode();
  // The refusal shows an error but no captcha. The captcha appears with the next attempt, which
  // also clears the error.
  expect(form.getState()).toMatchObject({ captchaVisible: false, error: 'error_send_code' });
  await form.handleSendCode();
  expect(form.getState()).toMatchObject({ captchaAppId: 'c1', captchaVisible: true, error: '' });
});

test.each(['another number is typed', 'the person leaves'])(
  'no code is sent when %s before the captcha is known',
  async (event) => {
    // The configuration takes 1000 ms, and both events fall within that wait. The form therefore
    // has to check again afterwards whether the code is still wanted.
    service.answer(CONFIG, {}, 200, 1000);
    const form = filledForm();
    const sending = form.handleSendCode();
    if (event === 'the person leaves') form.stop();
    else form.setPhone('1380013800');
    await vi.advanceTimersByTimeAsync(1000);
    await sending;
    expect(sent()).toEqual([]);
  },
);

test('an accepted code signs in, opens the next page and asks for a nickname', async () => {
  const form = filledForm({ redirectTo: '/account-security' });
  service.answer(VERIFY, { token: 'a1', refreshToken: 'r1', user });
  await form.handleLogin();

  // The id isn't known in advance, so only its shape is checked: 36 characters, each a hexadecimal
  // digit or a hyphen.
  const uuid = expect.stringMatching(/^[0-9a-f-]{36}$/);
  expect(sent()).toEqual([
    [
      VERIFY,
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
  // `accountId` ties the prompt to the new user; `NicknameSetupPrompt` finishes a prompt whose
  // account is not the signed-in one.
  expect(useNicknamePrompt.getState().prompt).toMatchObject({ name: 'Ada', accountId: 'ada' });
});

test('a new account without a name yet can choose one', async () => {
  service.answer(VERIFY, { token: 'a1', refreshToken: 'r1', user: { ...user, name: null } });
  await filledForm().handleLogin();
  // A name of null becomes an empty text, because the nickname form edits `prompt.name` as a
  // string.
  expect(useNicknamePrompt.getState().prompt).toMatchObject({ name: '', accountId: 'ada' });
});

// The second row shows that a 200 alone signs nobody in: the answer must also contain the session.
// In both cases the typed code stays in its field.
test.each([
  [{ error: 'invite_expired' }, 400, 'error_invite_expired'],
  [{}, 200, 'error_verify_code'],
])('the answer %j (%i) signs nobody in', async (body, status, error) => {
  const form = filledForm();
  service.answer(VERIFY, body, status);
  await form.handleLogin();
  expect(form.getState()).toMatchObject({ error, loading: false, code: '1234' });
  expect(useAuthStore.getState().isAuthenticated).toBe(false);
  expect(replaceRoute).not.toHaveBeenCalled();
});

// `keys` selects the writes that fail. `/./` matches any key that isn't empty, so saving fails
// before the code is sent. The other pattern matches a single key, so the code has been checked by
// the time the failure comes.
test.each([
  ['before the sign-in, and no code is used up', /./, []],
  ['only when the sign-in is stored', /^vantorel_auth$/, [VERIFY]],
])('the person is told if the device can save nothing %s', async (_, keys, calls) => {
  const write = vi.spyOn(keyValue, 'setItem').mockImplementation(async (key) => {
    if (keys.test(key)) throw new Error('The keychain is locked');
  });
  service.answer(VERIFY, { token: 'a1', refreshToken: 'r1', user });
  const form = filledForm();
  void form.handleLogin();
  await vi.advanceTimersByTimeAsync(200);
  // Restored before the expectations, so that a failed one doesn't leave the storage broken for
  // later tests.
  write.mockRestore();
  expect(form.getState()).toMatchObject({ error: 'device_cannot_save', loading: false });
  expect(sent().map(([name]) => name)).toEqual(calls);
  expect(useAuthStore.getState().isAuthenticated).toBe(false);
});

// Three digits are too few, seven are too many, and a letter isn't accepted.
test.each(['123', '1234567', '12a4'])('the code %s is not sent', async (code) => {
  await filledForm({}, code).handleLogin();
  expect(sent()).toEqual([]);
});

test('with `verifyIdentity`, an accepted code empties its field and opens no other page', async () => {
  const verifyIdentity = vi.fn(async () => {});
  const form = filledForm({ verifyIdentity });
  await form.handleLogin();
  // The callback gets the number with its country code, in the same form as the service does.
  expect(verifyIdentity).toHaveBeenCalledWith('+8613800138000', '1234');
  expect(form.getState().code).toBe('');
  expect(replaceRoute).not.toHaveBeenCalled();
});

// The options decide the path, the extra fields and the page that opens. The id `a/b` has to be
// encoded as `a%2Fb` in both addresses, or its slash would split the path, and the message `' hi
// '` is sent trimmed.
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
  await form.handleLogin();
  expect(sent()).toEqual([
    [`POST ${path}`, { phone: '+8613800138000', code: '1234', rememberBrowser: false, ...fields }],
  ]);
  // `include` lets the browser send and keep cookies, which the approval of a computer rules out
  // with `omit`.
  expect(service.requests.at(-1)?.request.credentials).toBe('include');
  expect(onScopedAttempt).toHaveBeenCalledOnce();
  expect(replaceRoute.mock.calls).toEqual([[target]]);
});
