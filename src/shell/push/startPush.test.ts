/*
 * Starts push against a simulated push platform and checks what is sent to the service, which
 * notifications open and what number the icon gets. `run` ends the previous start, begins a new
 * one and moves the fake clock. The hooks reset the mocks and the platform's state around each
 * test, so that listeners and calls don't leak into the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { subscribeAppActivity } from '@/platform/appState';
import { jpush, pushStandIn, systemPush } from '@/platform/push';
import { openNotification } from '@/shell/push/openNotification';
import { startPush } from '@/shell/push/startPush';

// Hoisted so that the key is set before the imports are evaluated. Without a key, JPush is never
// started and no id is polled.
vi.hoisted(() => vi.stubEnv('EXPO_PUBLIC_JPUSH_APP_KEY', '0123456789abcdef01234567'));
const send = vi.hoisted(() => vi.fn());
vi.mock('@/service/http/httpClient', () => ({
  changeAccount: (request: (send: unknown) => unknown) => request(send),
}));
vi.mock('@/shell/push/openNotification', () => ({ openNotification: vi.fn() }));
// Keeps the real module but records its calls, so that a test can fetch the subscribed listeners
// and call them itself.
vi.mock('@/platform/appState', { spy: true });
vi.mock('@/storage/database/db', () => ({
  db: { getPossiblyUnreadSessions: () => Promise.reject(new Error('closed')) },
}));

/**
 * The third argument is the request's body. A call is recorded even if it is then rejected, so
 * failed registrations are listed too.
 */
const registered = () => send.mock.calls.map(([, , body]) => body);
const openedRooms = () => vi.mocked(openNotification).mock.calls.map(([{ roomId }]) => roomId);
const SYSTEM = { provider: 'expo', platform: 'android', pushToken: 'stand-in-push-token' };
const JPUSH = { provider: 'jpush', platform: 'android', pushToken: 'j1' };

let stop = () => {};
/**
 * JPush is polled at most 8 times, and each poll takes at most two waits of 800 ms. That makes
 * 12.8 seconds, which the default of 20 covers.
 */
async function run(forMs = 20_000) {
  stop();
  stop = startPush(() => {});
  await vi.advanceTimersByTimeAsync(forMs);
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.resetAllMocks();
  send.mockResolvedValue({});
  vi.spyOn(console, 'info').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // The spaces around the id check that it is trimmed: the service must receive 'j1'.
  Object.assign(pushStandIn, { permitted: true, jpushId: ' j1 ', badges: [] });
});
afterEach(() => {
  stop();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test("both channels are registered and the icon's number is set, even if the first registration fails", async () => {
  send.mockRejectedValueOnce(new Error('refused'));
  await run();
  expect(registered()).toEqual([SYSTEM, JPUSH]);
  expect(pushStandIn.badges).toEqual([0]);
});

test('without permission nothing is registered', async () => {
  pushStandIn.permitted = false;
  await run();
  expect([registered(), pushStandIn.badges]).toEqual([[], []]);
});

test('as soon as the person returns from the settings with the permission, the phone is registered once, without a question', async () => {
  const ask = vi.spyOn(systemPush, 'requestPermission');
  pushStandIn.permitted = false;
  await run();
  // The first return is still without permission, the second registers both channels, and the
  // third must add nothing. The returns only look the permission up; the question was asked at the
  // start.
  for (const isPermitted of [false, true, true]) {
    pushStandIn.permitted = isPermitted;
    for (const [listener] of vi.mocked(subscribeAppActivity).mock.calls) listener('active');
    await vi.advanceTimersByTimeAsync(20_000);
    expect(registered()).toEqual(isPermitted ? [SYSTEM, JPUSH] : []);
  }
  expect(ask).toHaveBeenCalledOnce();
});

// The number is how often the id is requested. An empty or missing answer uses up all 8 polls,
// while an error leaves the loop at the first.
test.each([
  ['has no id', () => Promise.resolve(''), 8],
  ['never answers', () => new Promise<string>(() => {}), 8],
  ['fails', () => Promise.reject(new Error('not linked')), 1],
])(
  'when JPush %s, the service is told that the phone has no JPush id',
  async (_what, answer, polls) => {
    const idRequests = jpush && vi.spyOn(jpush, 'getRegistrationId').mockImplementation(answer);
    await run();
    expect(idRequests).toHaveBeenCalledTimes(polls);
    expect(registered()).toEqual([SYSTEM, { ...JPUSH, pushToken: null }]);
  },
);

test('a notification opens only once, even if it is reported twice or the token is renewed', async () => {
  const launching = { id: 'n1', data: { roomId: 'first' } };
  pushStandIn.lastOpened = launching;
  await run();
  pushStandIn.open(launching);
  pushStandIn.open({ id: 'n2', data: { roomId: 'second' } });
  // A new start has an empty set of handled ids, so 'n1' stays closed only because the platform no
  // longer holds it. The repeat before this was caught by its id.
  await run();
  expect(openedRooms()).toEqual(['first', 'second']);
});

test("JPush works where Android's own push service never answers, as in China", async () => {
  // The system's registration runs beside the rest, so a token that never comes holds up neither
  // JPush nor the icon.
  vi.spyOn(systemPush, 'getToken').mockReturnValue(new Promise(() => {}));
  pushStandIn.jpushLaunch = { roomId: 'first' };
  await run();
  expect([registered(), pushStandIn.badges]).toEqual([[JPUSH], [0]]);
  pushStandIn.openThroughJPush({ roomId: 'second' });
  expect(openedRooms()).toEqual(['first', 'second']);
});

test('if push is stopped during the registration, no more notifications are opened', async () => {
  // Stopped before the permission is answered. The registration still runs to its end, but the
  // listeners are gone when the two late notifications arrive.
  startPush(() => {})();
  await vi.runAllTimersAsync();
  pushStandIn.openThroughJPush({ roomId: 'late' });
  pushStandIn.open({ id: 'n3', data: { roomId: 'late' } });
  expect(openedRooms()).toEqual([]);
});
