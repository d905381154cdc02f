import { expect, it, onTestFinished } from 'vitest';
import { ROOM, roomWorld } from '@/rooms/agents/testing/roomWorld';
import { HOME } from '../../../local-service/server';

const workspace = { workspaceRoomId: ROOM, workspaceAgentIdentityId: 'a' };

it.each(['here', 'elsewhere', 'elsewhere, with the app closed', 'elsewhere, during a sign-out'])(
  'after an agent was restarted %s, its next chat has the unsent texts',
  async (where) => {
    const world = await roomWorld({ inRoom: ['a'] });
    const { control, phone, sessionsOf, bindingOf, ports, models } = world;
    const [before = ''] = sessionsOf('a');
    const chat = phone.app.openChat(before, { workspace });
    await phone.idle();
    control.setMachineOnline(HOME.machineId, false);
    await phone.idle();
    await chat.say('waits');
    chat.draft.setText('half a sentence');
    const file = { path: '/w/a.txt', name: 'a.txt', mimeType: 'text/plain', kind: 'file' } as const;
    const uploaded = { ...file, byteSize: 1, sha256: 'a'.repeat(64) };
    chat.uploads.replacePendingAttachments([{ ...uploaded, id: 'f', progress: 1 }]);
    await phone.idle();

    if (where.endsWith('closed')) phone.kill();
    else chat.close();
    if (where.endsWith('sign-out')) await phone.signOut();
    if (where === 'here') {
      phone.disturb = ({ name }) => (name === 'chat.enqueue' ? 'drop' : 'pass');
      control.setMachineOnline(HOME.machineId, true);
      await phone.idle();
      const bindingId = bindingOf('a')?.id ?? '';
      const restart = { roomId: ROOM, bindingId, agentIdentityId: 'a' };
      await models.restartRoomAgentSession(
        ports,
        { ...restart, previousKivoSessionId: before },
        { agentName: 'a' },
      );
    } else control.restartRoomAgent(ROOM, 'a');
    control.setMachineOnline(HOME.machineId, true);
    if (where.endsWith('closed')) await phone.launch();
    if (where.endsWith('sign-out')) await phone.signIn();
    await phone.pass(60_000);

    const next = bindingOf('a')?.kivoSessionId ?? '';
    const now = phone.app.openChat(next, { workspace });
    await phone.pass(5000);
    expect(now.text()).toBe('waits\n\nhalf a sentence');
    expect(now.uploads.getState().uploadTasks).toMatchObject([{ name: 'a.txt', progress: 1 }]);
    expect(control.requests('chat.enqueue')).toEqual([]);
    expect(phone.app.getChatDrafts(HOME.userId).map(([id]) => id)).toEqual([next]);
  },
);

it('a text that the machine refused after its chat was closed is in the next chat too', async () => {
  const { control, phone, sessionsOf, bindingOf } = await roomWorld({ inRoom: ['a'] });
  const [before = ''] = sessionsOf('a');
  onTestFinished(phone.app.sendWaitingMessages());
  const chat = phone.app.openChat(before, { workspace });
  await phone.idle();
  control.setMachineOnline(HOME.machineId, false);
  await phone.idle();
  await chat.say('waits');
  chat.close();
  control.next('chat.enqueue', { type: 'refuse' }, 2);
  control.setMachineOnline(HOME.machineId, true);
  await phone.pass(10_000);
  control.restartRoomAgent(ROOM, 'a');
  await phone.pass(10_000);

  const now = phone.app.openChat(bindingOf('a')?.kivoSessionId ?? '', { workspace });
  await phone.pass(5000);
  expect(now.text()).toBe('waits');
});

it('half a sentence is in the next chat at once, even before the old session is deleted', async () => {
  const { control, phone, sessionsOf } = await roomWorld({ inRoom: ['a'] });
  const { app } = phone;
  const room = app.createRoomWorkspaceData(app.accountRoomPorts(HOME.userId, ROOM));
  const pages = app.createRoomWorkspace(HOME.userId, room, {});
  pages.start();
  pages.focus();
  await phone.idle();
  const [before = ''] = sessionsOf('a');
  const chat = app.openChat(before, { workspace });
  await phone.idle();
  chat.draft.type('Half a sen');
  const release = phone.hold('received', 'session.delete');
  const next = control.restartRoomAgent(ROOM, 'a');
  await phone.idle();
  expect(pages.getState().agents).toMatchObject([{ sessionId: next }]);

  chat.close();
  const now = app.openChat(next, { workspace });
  expect(now.text()).toBe('Half a sen');
  now.draft.type('Half a sentence');
  release();
  await phone.pass(10_000);
  expect(now.text()).toBe('Half a sentence');
  expect(app.getChatDrafts(HOME.userId).map(([id]) => id)).toEqual([next]);
});

it('a text is in the next chat even if "send" was pressed after the old session was deleted', async () => {
  const { control, phone, sessionsOf } = await roomWorld({ inRoom: ['a'] });
  const chat = phone.app.openChat(sessionsOf('a')[0] ?? '', { workspace });
  await phone.idle();
  chat.draft.setText('Half a sentence');
  const next = control.restartRoomAgent(ROOM, 'a');
  await phone.pass(1000);
  await chat.actions.handleComposerSend();
  chat.close();
  expect(phone.app.openChat(next, { workspace }).text()).toBe('Half a sentence');
});
