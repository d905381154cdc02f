import { expect, test } from 'vitest';
import { startWorld } from '@/sync/testing/startWorld';
import { HOME } from '../../../../local-service/server';

const { userId } = HOME;

async function open() {
  const world = await startWorld({ manualClock: true });
  const { phone, control } = world;
  const owner = control.addAccount('+8613900000003', { name: 'Maya' }).id;
  control.addRoom(owner, { id: 'r', name: 'Atlas' });
  await phone.signIn();
  await phone.idle();
  control.clearRequests();
  const { accountOperations, dataQueries } = phone.app.desktopHost;
  return {
    ...world,
    execute: async (name: string, input: object) => accountOperations[`room.${name}`]?.(input),
    listed: async () =>
      (await dataQueries.getRoomSummaries?.(userId)) as { id: string; membershipRole: string }[],
  };
}

test('a created or joined room is in the list before the operation answers', async () => {
  const { control, execute, listed } = await open();
  const { room } = (await execute('create', { name: 'Plans' })) as { room: { id: string } };
  expect(await listed()).toMatchObject([{ id: room.id, membershipRole: 'owner' }]);

  const invitation = { roomId: 'r', token: control.roomInviteToken('r') };
  const { joinHandle } = (await execute('invitation.exchange', invitation)) as {
    joinHandle: string;
  };
  expect(await execute('invitation.join', { joinHandle })).toMatchObject({ outcome: 'joined' });
  expect((await listed()).map(({ id }) => id).sort()).toEqual(['r', room.id].sort());
});

test('a room is created once if its answer is lost, and a second time only on request', async () => {
  const { control, execute, listed } = await open();
  control.next('POST /rooms', { type: 'loseAnswer' });
  await execute('create', { name: 'Plans' });
  expect(control.requests('POST /rooms')).toHaveLength(1);
  await execute('create', { name: 'Plans' });
  expect(await listed()).toMatchObject([{ name: 'Plans' }, { name: 'Plans' }]);
});

test('deleting a room’s record removes a room that the person has left, but only the history of a room that they are in', async () => {
  const { control, execute, listed, phone } = await open();
  control.addRoomMember('r', userId);
  control.addRoom(userId, { id: 'own', name: 'Own' });
  control.addRoomMessage('own', 'Ben', 'Old');
  await phone.idle();
  await execute('leave', { roomId: 'r' });
  expect(await listed()).toContainEqual(
    expect.objectContaining({ id: 'r', membershipStatus: 'left' }),
  );
  for (const roomId of ['r', 'own']) await execute('record.delete', { roomId });
  expect(await listed()).toMatchObject([{ id: 'own', latestMessage: null }]);
  expect(await phone.app.db.getRoomMessages(userId, 'own')).toEqual([]);
});

test('a room can be renamed before it is stored', async () => {
  const { control, execute, phone } = await open();
  control.addRoom(userId, { id: 'own', name: 'Own' });
  await phone.idle();
  await phone.app.db.removeRoom(userId, 'own');
  control.next('GET /rooms', { type: 'hang' }, 9);
  const renaming = { roomId: 'own', changes: { name: 'Mine' } };
  expect(await execute('update', renaming)).toMatchObject({ room: { id: 'own', name: 'Mine' } });
});

test('"OFFLINE" means that nothing was sent', async () => {
  const { control, execute, phone } = await open();
  phone.setOnline(false);
  await phone.idle();
  await expect(execute('create', { name: 'Plans' })).rejects.toMatchObject({ code: 'OFFLINE' });
  phone.setOnline(true);
  await phone.pass(10_000);
  expect(control.requests('POST /rooms')).toEqual([]);
});
