import { expect, test } from 'vitest';
import { startChatWorld } from '@/chat/testing/startChatWorld';
import type { SessionActivity } from '@/model/session/session';
import { asksPerson } from '@/model/session/sessionList';
import { HOME } from '../../../local-service/server';

const MACHINE = 'colleagues';

/** A colleague has shared a machine with the person, and shows a session on it. */
async function startShared({ canManage = false } = {}) {
  const world = await startChatWorld();
  const { control, phone, addSession } = world;
  const { id: userId } = control.addAccount('+8613900000009', { name: 'Maya' });
  control.addMachine(userId, { id: MACHINE });
  control.shareMachine(MACHINE, HOME.userId);
  addSession('theirs', { userId, machineId: MACHINE });
  control.showSession('theirs', HOME.userId, { canManage });
  // There is no event about the shared machine, so the phone notices it only when it compares the lists.
  await phone.pass(60_000);
  return { ...world, listed: () => phone.listed.find(({ id }) => id === 'theirs') };
}

test('a colleague’s session is in the lists as read-only, also after a start without a network', async () => {
  const { phone, control, listed } = await startShared();
  const row = { ownerName: 'Maya', sharedMachineSession: true, canManage: false };
  expect(listed()).toMatchObject(row);
  const question: SessionActivity = {
    runId: 'run',
    runPhase: 'waiting_approval',
    updatedAt: new Date().toISOString(),
  };
  control.setActivity('theirs', question);
  await phone.pass(1000);
  phone.setOnline(false);
  await phone.launch();
  await phone.pass(1000);
  expect(listed()).toMatchObject({ ...row, activity: { runPhase: 'waiting_approval' } });
  expect(phone.listed.filter(asksPerson)).toEqual([]);
});

test('opening a colleague’s session that an earlier version of the app has stored loads the rights in it', async () => {
  const { phone, control, listed, open } = await startShared({ canManage: true });
  const stored = listed() ?? expect.fail('not listed');
  const unknown = { canManage: undefined, sharedMachineSession: undefined, ownerName: null };
  await phone.app.db.putSession({ ...stored, ...unknown });
  control.next('GET /sessions', { type: 'refuse', status: 503 }, Number.POSITIVE_INFINITY);
  await phone.launch();
  await phone.idle();
  expect(listed()).toMatchObject(unknown);
  expect((await open('theirs')).getState()).toMatchObject({ canManage: true, ownerName: 'Maya' });
  expect(listed()).toMatchObject({ canManage: true, ownerName: 'Maya' });
});

test('after an update of the app, the lists also learn the rights in old sessions that nobody opens', async () => {
  const { phone, addSession, listed } = await startShared();
  for (let count = 0; count < 60; count += 1) addSession(`newer${count}`);
  await phone.pass(60_000);
  const columns = ['canManage', 'sharedMachineSession', 'ownerName', 'ownerPhone', 'ownerEmail'];
  const earlier = columns.map((column) => `ALTER TABLE sessions DROP COLUMN ${column}`);
  await (await phone.app.getDb()).exec(earlier.join(';'));
  await phone.launch();
  await phone.pass(60_000);
  expect(listed()).toMatchObject({ canManage: false, ownerName: 'Maya' });
});

test('a person who was allowed to write in an old session while the phone was away can write there', async () => {
  const { phone, control, addSession, open } = await startShared();
  for (let count = 0; count < 60; count += 1) addSession(`newer${count}`);
  await phone.pass(60_000);
  phone.setOnline(false);
  await phone.pass(5000);
  control.showSession('theirs', HOME.userId, { canManage: true });
  phone.setOnline(true);
  await phone.launch();
  await phone.pass(60_000);
  expect((await open('theirs')).getState().readOnly).toBe(false);
});

test('a colleague’s session counts as unread only after the person has opened it once', async () => {
  const { phone, control, open } = await startShared();
  async function unreadAfterReply(id: string): Promise<number | undefined> {
    control.addMessage('theirs', { id, role: 'agent', ts: Date.now(), payload: 'Done' });
    await phone.pass(1000);
    phone.app.refreshSessionUnreadCounts(phone.listed);
    return phone.app.getSessionUnreadCountSnapshot().get('theirs');
  }
  expect(await unreadAfterReply('one')).toBe(0);
  const { history, close } = await open('theirs');
  await history.readMark.acknowledge(history.readMark.getState().pendingPresentationToken ?? '');
  close();
  expect(await unreadAfterReply('two')).toBe(1);
});

test('a message reaches a colleague’s agent if the person may write in the session', async () => {
  const { open, received, outbound, until } = await startShared({ canManage: true });
  const chat = await open('theirs');
  await chat.say('Look at this');
  await until(() => received('theirs').includes('Look at this') && outbound('theirs').length === 0);
  expect(chat.rows().map(({ content }) => content)).toContain('Look at this');
});

test('a person who may write in a colleague’s session can also answer and stop the agent, and rename and delete the session', async () => {
  const { open, control, phone, until, listed } = await startShared({ canManage: true });
  const chat = await open('theirs');
  const ask = { do: 'ask', title: 'Go on?', content: 'Go on?' } as const;
  control.scriptReply(MACHINE, [ask, ask]);
  await chat.say('Look at this');
  await until(chat.question);
  await phone.pass(60_000);
  await chat.choose('allow_once');
  await until(() => control.questions('theirs').length === 2 && chat.question());
  await chat.agentStop.handleAbort();
  expect(control.isBusy('theirs')).toBe(false);
  await phone.app.accountRuntime.renameSession('theirs', 'Ours');
  expect(listed()).toMatchObject({ title: 'Ours', canManage: true, ownerName: 'Maya' });
  await chat.sessionActions.handleDeletePress();
  expect([listed(), chat.alerts]).toEqual([undefined, []]);
});

test('a colleague’s session disappears with its messages when the machine is no longer shared', async () => {
  const { control, phone, listed } = await startShared();
  const messages = () => phone.app.personalSessionBodyStore.getMessages(HOME.userId, 'theirs');
  expect(await messages()).toHaveLength(1);
  control.endShares(MACHINE);
  await phone.pass(60_000);
  expect([listed(), await messages()]).toEqual([undefined, []]);
});
