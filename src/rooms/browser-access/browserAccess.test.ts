import { expect, onTestFinished, test, vi } from 'vitest';
import { publishRoomSyncRequest } from '@/model/room/roomEvents';
import {
  BEN,
  holdAnswer,
  REFUSED,
  serviceUrl,
  startRoom,
} from '@/rooms/settings/testing/startRoom';
import { createBrowserAuthorizations } from './browserAuthorizations';
import { createBrowserSessions } from './browserSessions';

vi.mock('@/service/http/serverAddress', () => ({ getServerUrl: () => serviceUrl() }));

const app = vi.hoisted(() => ({ activity: 'active', changed: () => {} }));
vi.mock('@/platform/appState', () => ({
  getAppActivity: () => app.activity,
  subscribeAppActivity(listener: () => void) {
    app.changed = listener;
    return () => {};
  },
}));

const until = (holds: () => unknown) => vi.waitUntil(holds, 10_000);
const ids = (list: { id: string }[]) => list.map(({ id }) => id).join('');

async function open() {
  const world = await startRoom();
  const { control, ownerId, ports } = world;
  for (const id of 'abc') control.addRoomBrowserSession('r', ownerId, { id });
  control.addRoomBrowserSession('r', ownerId, { id: 'x', expiresAt: '2020-01-01T00:00:00Z' });
  control.addRoomBrowserSession(control.addRoom(ownerId, { name: 'Other' }), ownerId, { id: 'y' });
  const authorizations = createBrowserAuthorizations('r', ports);
  const sheet = createBrowserSessions('r', authorizations, ports);
  onTestFinished(authorizations.focus());
  onTestFinished(sheet.stop);
  await until(() => authorizations.getState().length);
  sheet.open();
  await until(() => !sheet.getState().loading);
  const shown = () => {
    const { isOpen, rows, error } = sheet.getState();
    return { isOpen, error, rows: ids(rows), counted: ids(authorizations.getState()) };
  };
  return { ...world, authorizations, sheet, shown };
}

test('the sheet closes after the last sign-out, and a list requested earlier restores no browser', async () => {
  const { control, ports, sheet, shown } = await open();
  expect(shown()).toMatchObject({ rows: 'abc', counted: 'abc' });
  const older = holdAnswer(ports, 'listBrowserAuthorizations');
  publishRoomSyncRequest('tab-focused');
  await older.given;
  // The second call does nothing, because the first sign-out is still running.
  await Promise.all([sheet.end(['a']), sheet.end(['b'])]);
  older.release();
  expect(control.requests('DELETE *')).toHaveLength(1);
  expect(shown()).toEqual({ isOpen: true, error: null, rows: 'bc', counted: 'bc' });
  await sheet.end(['b', 'c']);
  expect(shown()).toEqual({ isOpen: false, error: null, rows: '', counted: '' });
});

test.each([0, 1])(
  'if one of three sign-outs fails, its error and row stay (%i failed reloads)',
  async (lost) => {
    const { control, ports, sheet, shown } = await open();
    control.next('DELETE /rooms/r/browser-sessions/b', REFUSED);
    if (lost) control.next('GET /rooms/r/browser-sessions', REFUSED);
    await sheet.end(['a', 'b', 'c']);
    const ended = sheet.getState();
    await until(() => sheet.getState() !== ended);
    expect(shown()).toEqual({
      isOpen: true,
      error: 'spaces_browser_session_revoke_failed',
      rows: 'b',
      counted: 'b',
    });
    expect(ports.tell).not.toHaveBeenCalled();
  },
);

test('a browser disappears from sheet and count even if the answer to its sign-out is lost', async () => {
  const { control, sheet, shown } = await open();
  control.next('DELETE *', { type: 'loseAnswer' });
  await sheet.end(['a']);
  await expect.poll(shown, { timeout: 10_000 }).toMatchObject({ rows: 'bc', counted: 'bc' });
});

test('a failure is shown even if the sheet was closed', async () => {
  const { control, ports, sheet } = await open();
  control.next('DELETE *', REFUSED);
  await Promise.all([sheet.end(['a']), sheet.close()]);
  expect(ports.tell).toHaveBeenCalledWith('spaces_browser_session_revoke_failed');
});

test('a sheet that cannot be loaded shows an error and no rows', async () => {
  const { control, sheet, shown } = await open();
  sheet.close();
  control.next('GET /rooms/r/browser-sessions', REFUSED);
  sheet.open();
  await until(() => !sheet.getState().loading);
  expect(shown()).toMatchObject({ error: 'spaces_browser_login_load_failed', rows: '' });
});

test('an expired browser is no longer counted, and nothing is loaded in the background', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const lasting = (id: string, ms: number) => ({
    id,
    roomId: 'r',
    expiresAt: new Date(Date.now() + ms).toISOString(),
  });
  const listBrowserAuthorizations = vi.fn(async () => [lasting('a', 2000), lasting('b', 1000)]);
  const ports = { listBrowserAuthorizations, isCurrent: () => true, tell: vi.fn() };
  const authorizations = createBrowserAuthorizations('r', ports);
  app.activity = 'background';
  onTestFinished(authorizations.focus());
  app.activity = 'active';
  expect(listBrowserAuthorizations).not.toHaveBeenCalled();
  app.changed();
  for (const [ms, counted] of [
    [999, 'ab'],
    [21, 'a'],
    [1000, ''],
  ] as const) {
    await vi.advanceTimersByTimeAsync(ms);
    expect(ids(authorizations.getState())).toBe(counted);
  }
});

test('an answer that arrives after another account has signed in changes nothing', async () => {
  const { ports, sheet, shown, signIn } = await open();
  const before = shown();
  const answer = holdAnswer(ports, 'revokeBrowserSession');
  const ending = sheet.end(['a']);
  await answer.given;
  await signIn(BEN);
  answer.release();
  await ending;
  expect(shown()).toEqual(before);
});
