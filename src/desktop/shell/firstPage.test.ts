import { expect, test } from 'vitest';
import { startWorld, type World } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

const { userId } = HOME;
const LAPTOP = 'laptop';
const host = { getState: () => ({ error: null, status: null }), subscribe: () => () => {} };
const chat = (id: string) => `/(main)/chat/${id}`;
const project = (machineId: string) => ({ pathname: '/(main)/project', params: { machineId } });

const DAY_MS = 24 * 60 * 60 * 1000;

/**
 * An account with two conversations: an unread one of twelve days ago, whose messages the device gets first, and
 * today's on a laptop, which is offline.
 */
async function openWorkspace(arrange?: (world: World) => void, phoneNumber?: string) {
  const world = await startWorld({ manualClock: true });
  const { control, phone } = world;
  control.addMachine(userId, { id: LAPTOP, online: true });
  const add = (id: string, machineId: string, daysAgo: number) => {
    const ts = Date.now() - daysAgo * DAY_MS;
    control.addSession({ ...HOME, machineId, workDir: id, id }, [
      { id: `${id}_asked`, role: 'user', ts, payload: 'Go on' },
      { id: `${id}_said`, role: 'agent', ts: ts + 1, payload: 'Done' },
    ]);
  };
  add('old', HOME.machineId, 12);
  add('today', LAPTOP, 0);
  control.setMachineOnline(LAPTOP, false);
  arrange?.(world);
  void phone.signIn(phoneNumber);
  const accountId = phone.app.useAuthStore.getState().user?.id ?? '';
  const page = phone.app.createFirstPage(accountId, host);
  return { ...world, page, leave: page.focus(), href: () => page.getState().href };
}

test('the latest conversation opens, although the messages of an older one arrive first', async () => {
  const { control, phone, href } = await openWorkspace();
  await phone.pass(3000);
  expect(phone.listed.map(({ id }) => id)).toEqual(['old']);
  expect(href()).toBeNull();
  control.setMachineOnline(LAPTOP, true);
  await phone.pass(1500);
  expect(href()).toBe(chat('today'));
});

test('a conversation that a colleague shows does not open by itself, even if it is newer', async () => {
  const { phone, href } = await openWorkspace(({ control }) => {
    const { id } = control.addAccount('+8613900000009', { name: 'Maya' });
    const message = {
      id: 'theirs_asked',
      role: 'user',
      ts: Date.now() + 1,
      payload: 'Hi',
    } as const;
    control.addSession({ ...HOME, userId: id, workDir: 'today', id: 'theirs' }, [message]);
    control.showSession('theirs', userId, { canManage: true });
    control.setMachineOnline(LAPTOP, true);
  });
  await phone.pass(3000);
  expect(phone.listed[0]?.id).toBe('theirs');
  expect(href()).toBe(chat('today'));
});

test('if the messages of the latest conversation do not arrive, its project opens', async () => {
  const { phone, href } = await openWorkspace();
  await phone.pass(6000);
  expect(href()).toMatchObject(project(LAPTOP));
});

test('a person who has opened another page meanwhile stays there', async () => {
  const { phone, leave, href } = await openWorkspace();
  await phone.pass(1000);
  leave();
  await phone.pass(10_000);
  expect(href()).toBeNull();
});

test('an account without projects gets the list of machines', async () => {
  const { phone, href } = await openWorkspace(undefined, '+8613900000123');
  await phone.pass(1000);
  expect(href()).toBe('/(main)/machines');
});

test('if a list can not be loaded, a project opens, or none until the service answers', async () => {
  const { control, phone, href } = await openWorkspace(({ control }) =>
    control.next('GET *', { type: 'refuse', status: 503 }, Number.POSITIVE_INFINITY),
  );
  await phone.pass(10_000);
  expect(href()).toBeNull();
  control.clearFaults();
  control.next('GET /sessions', { type: 'refuse', status: 503 }, Number.POSITIVE_INFINITY);
  await phone.pass(60_000);
  expect(href()).toMatchObject(project(LAPTOP));
});

test('nothing opens before the service has sent all lists', async () => {
  let release = () => {};
  const { control, phone, href } = await openWorkspace((world) => {
    release = world.phone.hold('answer', 'GET /projects');
  });
  control.setMachineOnline(LAPTOP, true);
  await phone.pass(10_000);
  expect(phone.listed).toHaveLength(2);
  expect(href()).toBeNull();
  release();
  await phone.pass(100);
  expect(href()).toBe(chat('today'));
});

test('an older conversation does not open, even if its messages arrive before the lists', async () => {
  let release = () => {};
  const { phone, href } = await openWorkspace((world) => {
    world.control.addProject(userId, HOME.machineId, 'without conversations');
    release = world.phone.hold('answer', 'GET /projects');
  });
  await phone.pass(3000);
  expect(phone.listed.map(({ id }) => id)).toEqual(['old']);
  release();
  await phone.pass(6000);
  expect(href()).toMatchObject(project(LAPTOP));
});

test('a person who comes back from another page gets the latest conversation too', async () => {
  const { control, phone, leave, page, href } = await openWorkspace();
  await phone.pass(1000);
  leave();
  page.focus();
  await phone.pass(1000);
  expect(href()).toBeNull();
  control.setMachineOnline(LAPTOP, true);
  await phone.pass(1500);
  expect(href()).toBe(chat('today'));
});

test('after the deletion of a conversation, the next one opens, even while another deletion is still under way', async () => {
  const { phone, leave, page, href } = await openWorkspace(({ control }) =>
    control.setMachineOnline(LAPTOP, true),
  );
  await phone.pass(3000);
  leave();
  const release = phone.hold('request', 'DELETE /sessions/today');
  void phone.app.accountRuntime.deleteSession('today', 'auto').catch(() => {});
  await phone.pass(1000);
  expect(phone.listed.map(({ id }) => id)).toEqual(['old']);
  page.focus();
  await phone.pass(1000);
  expect(href()).toBe(chat('old'));
  release();
});
