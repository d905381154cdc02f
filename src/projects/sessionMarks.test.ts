import { expect, it, onTestFinished, vi } from 'vitest';
import type { Session } from '@/model/session/session';
import { startWorld } from '@/sync/testing/startWorld';
import { TestPhone } from '@/sync/testing/testPhone';
import { HOME } from '../../local-service/server';

const UNREAD = { attentionCount: 2, lastAttentionId: 'second' };

/** Two phones of one account. The account has the session "a" with two unread replies. */
async function start() {
  const world = await startWorld({ manualClock: true });
  const { phone, control, service } = world;
  const other = new TestPhone(service, { manualClock: true });
  onTestFinished(() => other.close());
  await other.launch();
  world.addSession('a', UNREAD);
  // Never opened on any device, and so never unread.
  world.addSession('unopened', UNREAD);
  control.changeUserState('a', { manualUnread: false });
  for (const each of [phone, other]) {
    await each.signIn();
    await each.idle();
  }
  const on = (device: TestPhone, id = 'a') => device.listed.find((session) => session.id === id);
  const isPinned = (session?: Session) => !!session?.userState?.pinnedAt;
  return {
    ...world,
    other,
    on,
    async press(device: TestPhone, mark: 'togglePin' | 'toggleUnread', id = 'a') {
      const session = on(device, id);
      if (session) device.app.createSessionMarks(device.app.accountRuntime)[mark](session);
      await device.idle();
    },
    /** What the service and both phones show of a session: pin, number of unread replies, title and model. */
    async agreed(id = 'a') {
      await phone.pass(60_000);
      await other.pass(60_000);
      const shown = [phone, other].map((device) => {
        const session = on(device, id);
        device.app.refreshSessionUnreadCounts(device.listed);
        const unread = device.app.getSessionUnreadCountSnapshot().get(id);
        return {
          pinned: isPinned(session),
          unread,
          title: session?.title,
          model: session?.modelId,
        };
      });
      expect(shown[0]).toEqual(shown[1]);
      const atService = control.session(id);
      expect(shown[0]).toMatchObject({
        pinned: isPinned(atService),
        title: atService?.title,
        model: atService?.modelId,
      });
      return shown[0];
    },
  };
}

it('"mark as read" also counts the new replies as read, on every device', async () => {
  const { phone, press, agreed } = await start();
  expect(await agreed()).toMatchObject({ unread: 2 });
  await press(phone, 'toggleUnread');
  expect(await agreed()).toMatchObject({ unread: 0 });
});

it.each([
  ['offline', false],
  ['offline, before a restart', true],
])('marks that are made %s reach the service later', async (_, isRestarted) => {
  const { phone, press, agreed } = await start();
  for (const expected of [
    { pinned: true, unread: 0 },
    { pinned: false, unread: 1 },
  ]) {
    phone.setOnline(false);
    await press(phone, 'togglePin');
    await press(phone, 'toggleUnread');
    if (isRestarted) await phone.launch();
    await phone.pass(60_000);
    phone.setOnline(true);
    expect(await agreed()).toMatchObject(expected);
  }
});

it('a mark that was made offline does not undo a newer one of another device', async () => {
  const { phone, other, press, agreed } = await start();
  phone.setOnline(false);
  await press(phone, 'toggleUnread');
  await press(other, 'toggleUnread');
  await press(other, 'toggleUnread');
  phone.setOnline(true);
  expect(await agreed(), 'an old "read" and a newer "unread"').toMatchObject({ unread: 1 });

  // Each answer of the service sets a device's clock right.
  for (const device of [phone, other]) await device.engine.onReconnect();
  phone.setOnline(false);
  await press(phone, 'toggleUnread');
  await press(phone, 'toggleUnread');
  await other.pass(10_000);
  await press(other, 'toggleUnread');
  phone.setOnline(true);
  expect(await agreed(), 'an old "unread" and a newer "read"').toMatchObject({ unread: 0 });
});

it.each([
  ['right', 0],
  ['an hour ahead at first', 3_600_000],
])(
  '"unread" that was marked offline stays, if other devices had read the session before; the clock is %s',
  async (_, aheadMs) => {
    const { phone, other, press, agreed } = await start();
    phone.clock.putBack(-aheadMs);
    await press(phone, 'toggleUnread');
    await agreed();
    phone.setOnline(false);
    await other.app.accountRuntime.markSessionRead('a');
    await phone.pass(60_000);
    await press(phone, 'toggleUnread');
    phone.setOnline(true);
    expect(await agreed()).toMatchObject({ unread: 1 });
  },
);

it('a mark that the service refuses is taken back at once', async () => {
  const { phone, control, press, on } = await start();
  control.next('PATCH /sessions/a/user-state', { type: 'refuse', status: 403 });
  await press(phone, 'togglePin');
  expect(on(phone)?.userState?.pinnedAt).toBeNull();
  await phone.pass(60_000);
  expect(control.requests('PATCH /sessions/a/user-state')).toHaveLength(1);
});

const launch = { machineId: HOME.machineId, agentType: 'codex', workDir: '/app', modelId: 'small' };

it.each(['before', 'during', 'after a lost answer to', 'in a desktop window during'])(
  'what is chosen for a conversation %s its creation reaches the service',
  async (moment) => {
    const { phone, control } = await start();
    const { machineAccountClient, useSessionsStore, accountRuntime, ensureLocalSession } =
      phone.app;
    const draft = await machineAccountClient.createSession({ ...launch, sessionMode: 'standard' });
    const { id } = draft;
    useSessionsStore.getState().upsertSession(draft);
    const choose = async () => {
      if (moment.includes('window')) {
        const [copy] = phone.listed.filter((session) => session.id === id);
        const changed = { ...copy, title: 'Plans', modelId: 'large' };
        await phone.app.desktopHost.syncCommands['session.persist']?.(changed);
      } else {
        await accountRuntime.renameSession(id, 'Plans');
        await accountRuntime.changeSessionModel(id, { modelId: 'large', modelSource: 'session' });
      }
      await accountRuntime.updateSessionUserState(id, { pinned: true });
      await accountRuntime.updateSessionUserState(id, { manualUnread: true });
    };
    if (moment === 'before') await choose();
    if (moment.startsWith('after')) {
      control.next('POST /sessions/local/*', { type: 'loseAnswer' });
      await ensureLocalSession(id).catch(() => {});
      await choose();
    }
    const answer = phone.hold('answer', `POST /sessions/local/${id}`);
    const creation = ensureLocalSession(id);
    await phone.idle();
    if (moment.endsWith('during')) await choose();
    control.next('PATCH *', { type: 'refuse' }, Infinity);
    answer();
    await creation;
    await phone.idle();
    // The agent gives the conversation a title of its own before the changes arrive.
    control.changeSession(id, { title: 'Hello', titleSource: 'agent_native' });
    await phone.idle();
    control.clearFaults();
    await phone.pass(60_000);

    const userState = { pinnedAt: expect.any(String), manualUnread: true };
    const chosen = { title: 'Plans', modelId: 'large', userState };
    expect(control.session(id)).toMatchObject(chosen);
    expect(phone.listed.find((session) => session.id === id)).toMatchObject(chosen);
  },
);

it('a pin does not make the old replies of an unopened conversation unread', async () => {
  const { phone, press, agreed } = await start();
  await press(phone, 'togglePin', 'unopened');
  expect(await agreed('unopened')).toMatchObject({ pinned: true, unread: 0 });
  await press(phone, 'toggleUnread', 'unopened');
  expect(await agreed('unopened')).toMatchObject({ unread: 1 });
});

it.each(['new', 'unopened'])(
  'the reply in a conversation that was %s is unread, although the person left right after "Send"',
  async (kind) => {
    const { phone, control, agreed } = await start();
    const { machineAccountClient, useSessionsStore } = phone.app;
    let id = 'unopened';
    if (kind === 'new') {
      const draft = await machineAccountClient.createSession({
        ...launch,
        sessionMode: 'standard',
      });
      useSessionsStore.getState().upsertSession(draft);
      id = draft.id;
    } else control.setMachineOnline(HOME.machineId, false);
    control.scriptReply(HOME.machineId, [{ do: 'say', text: 'Done' }]);
    await phone.idle();
    const chat = phone.app.openChat(id);
    await phone.idle();
    const sending = chat.say('Go');
    chat.close();
    await sending;
    control.setMachineOnline(HOME.machineId, true);
    await phone.pass(10_000);
    const earlier = kind === 'new' ? 0 : UNREAD.attentionCount;
    await vi.waitUntil(() => (control.session(id)?.attentionCount ?? 0) > earlier, {
      timeout: 10_000,
    });
    expect(await agreed(id)).toMatchObject({ unread: 1 });
  },
);
