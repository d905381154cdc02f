import { expect, test, vi } from 'vitest';
import { UnconfirmedChangeError } from '@/model/failure/unconfirmedChange';
import type { InvitedRoom } from '@/model/room/roomInvitation';
import { DesktopHostError } from '@/platform/desktopHost/call';
import { createRoomEntry, type RoomEntryStart } from './roomEntry';

const TOKEN = 'a'.repeat(32);
const LINK = `http://localhost:4000/spaces/r?invite=${TOKEN}`;

const roomWith = (joinPolicy: InvitedRoom['joinPolicy']): { room: InvitedRoom } => ({
  room: { id: 'r', name: 'Atlas', description: '', joinPolicy },
});

function open(start: RoomEntryStart, joinPolicy: InvitedRoom['joinPolicy'] = 'open') {
  let handles = 0;
  const client = {
    create: vi.fn(async () => ({ id: 'new', name: 'Plans' })),
    exchange: vi.fn(async () => ({
      entryState: 'can_join' as const,
      joinHandle: `handle ${++handles}`,
      invite: roomWith(joinPolicy),
    })),
    join: vi.fn(async (): Promise<object> => ({ outcome: 'joined', roomId: 'r' })),
    cancelRequest: vi.fn(async () => {}),
  };
  const calls: string[] = [];
  const user = vi.fn((): { id: string; name: string } | null => ({ id: 'me', name: 'Ann' }));
  const entry = createRoomEntry(start, client as never, {
    user,
    onRefresh: () => calls.push('refresh'),
    onClose: () => calls.push('close'),
    onOpenRoom: (roomId) => calls.push(roomId),
    tellFailure: ({ failedStage, failure }) => calls.push(`${failedStage}: ${failure}`),
  });
  return { entry, client, calls, user };
}

test('two quick clicks create one room, which then opens', async () => {
  const { entry, client, calls } = open('create');
  await entry.create();
  entry.type({ name: ' Plans ' });
  await Promise.all([entry.create(), entry.create()]);
  expect(client.create.mock.calls).toEqual([['Plans']]);
  expect(calls).toEqual(['refresh', 'close', 'new']);
});

test('if a room could not be created after the dialog was closed, the person is told', async () => {
  const { entry, client, calls } = open('create');
  client.create.mockRejectedValueOnce(new DesktopHostError('OFFLINE', ''));
  entry.type({ name: 'Plans' });
  const creating = entry.create();
  entry.stop();
  await creating;
  expect(calls).toEqual(['create: offline']);
});

test('if it is unknown whether the room was created, the dialog does not say that this failed', async () => {
  const { entry, client } = open('create');
  const { message } = new UnconfirmedChangeError();
  client.create.mockRejectedValueOnce(new DesktopHostError('OPERATION_FAILED', message));
  entry.type({ name: 'Plans' });
  await entry.create();
  expect(entry.getState()).toMatchObject({ stage: 'failure', failure: 'unconfirmed' });
});

test.each([
  '',
  `https://elsewhere.example/spaces/r?invite=${TOKEN}`,
  `${LINK}&x=1`,
  LINK.slice(0, -1),
  'http://localhost:4000/spaces/r/',
])('"%s" is rejected as an invitation, without a request', async (link) => {
  const { entry, client } = open('join-link');
  entry.type({ link });
  await entry.exchange();
  expect(entry.getState()).toMatchObject({ stage: 'failure', failure: 'invite_unavailable' });
  expect(client.exchange).not.toHaveBeenCalled();
});

test('a room that needs approval asks for a note, and the request can be withdrawn', async () => {
  const { entry, client, calls } = open('join-link', 'approval');
  client.join.mockResolvedValue({ outcome: 'pending_approval', roomId: 'r', joinRequestId: 'q' });
  entry.type({ link: `Come in：${LINK}\nInstall：https://example.com/install.md` });
  await entry.exchange();
  entry.type({ note: ' ' });
  await entry.join();
  expect(client.join).not.toHaveBeenCalled();
  entry.type({ note: ' Hi ' });
  await entry.join();
  expect(client.join).toHaveBeenCalledWith({ joinHandle: 'handle 1', message: 'Hi' });
  expect(entry.getState().stage).toBe('pending');
  await entry.withdraw();
  expect(client.cancelRequest).toHaveBeenCalledWith('r', 'q');
  expect([entry.getState().stage, ...calls]).toEqual(['cancelled', 'refresh', 'refresh']);
});

test('a request that was approved before the person withdraws it is not called failed, and the room can be opened', async () => {
  const { entry, client, calls } = open('join-link', 'approval');
  client.join.mockResolvedValue({ outcome: 'pending_approval', roomId: 'r', joinRequestId: 'q' });
  entry.type({ link: LINK, note: 'Hi' });
  await entry.exchange();
  await entry.join();
  client.cancelRequest.mockRejectedValue(new DesktopHostError('CONFLICT', ''));
  await entry.withdraw();
  expect(entry.getState()).toMatchObject({ stage: 'failure', failedStage: 'pending' });

  entry.retry();
  client.exchange.mockResolvedValueOnce({ entryState: 'joined', roomId: 'r' } as never);
  await entry.withdraw();
  expect(entry.getState().stage).toBe('approved');
  entry.openRoom();
  expect(calls.slice(-2)).toEqual(['close', 'r']);
});

test('if a join gets no answer, it is either repeated with a new handle or found to be successful', async () => {
  const { entry, client, calls } = open('join-link');
  entry.type({ link: LINK });
  await entry.exchange();
  client.join.mockRejectedValueOnce(new DesktopHostError('NETWORK_UNAVAILABLE', ''));
  await entry.join();
  expect(entry.getState()).toMatchObject({ stage: 'failure', failure: 'failed' });
  entry.retry();
  expect(entry.getState()).toMatchObject({ stage: 'join-preview', link: LINK });
  client.join.mockRejectedValueOnce(new DesktopHostError('OFFLINE', ''));
  await entry.join();
  expect(client.join).toHaveBeenLastCalledWith({ joinHandle: 'handle 2' });
  expect(entry.getState().failure).toBe('offline');

  entry.retry();
  client.exchange.mockResolvedValueOnce({ entryState: 'joined', roomId: 'r' } as never);
  await entry.join();
  expect(client.join).toHaveBeenCalledTimes(2);
  expect(calls).toEqual(['refresh', 'close', 'r']);
});

test('if the invitation’s handle has expired, the person’s note is kept', async () => {
  const { entry, client } = open('join-link', 'approval');
  entry.type({ link: LINK, note: 'Hi' });
  await entry.exchange();
  client.join.mockRejectedValue(new DesktopHostError('GONE', ''));
  await entry.join();
  entry.retry();
  expect(entry.getState()).toMatchObject({ stage: 'join-preview', note: 'Hi' });

  client.exchange.mockRejectedValueOnce(new DesktopHostError('GONE', ''));
  await entry.join();
  expect(entry.getState()).toMatchObject({ stage: 'failure', failure: 'invite_unavailable' });
});

test('a refused join is shown as forbidden, although the invitation is valid', async () => {
  const { entry, client } = open('join-link');
  entry.type({ link: LINK });
  await entry.exchange();
  client.join.mockRejectedValueOnce(new DesktopHostError('FORBIDDEN', ''));
  await entry.join();
  expect(entry.getState()).toMatchObject({ stage: 'failure', failure: 'forbidden' });
});

test('if the room needs approval by now, it is shown again and not joined without a note', async () => {
  const { entry, client } = open('join-link');
  entry.type({ link: LINK });
  await entry.exchange();
  client.join.mockRejectedValueOnce(new DesktopHostError('HTTP_409', ''));
  client.exchange.mockResolvedValueOnce({
    entryState: 'can_join',
    joinHandle: 'another',
    invite: roomWith('approval'),
  });
  await entry.join();
  expect(entry.getState()).toMatchObject({
    stage: 'join-preview',
    invited: { joinPolicy: 'approval' },
  });
});

test('a retry does not join the room for another account', async () => {
  const { entry, client, user } = open('join-link');
  entry.type({ link: LINK });
  await entry.exchange();
  client.join.mockRejectedValueOnce(new DesktopHostError('NETWORK_UNAVAILABLE', ''));
  await entry.join();
  entry.retry();
  const retrying = entry.join();
  user.mockReturnValue({ id: 'other', name: 'Ben' });
  await retrying;
  expect(client.join).toHaveBeenCalledOnce();
});

test('the next account does not see the answer to a request', async () => {
  const { entry, client, calls, user } = open('create');
  let answer = (_room: { id: string; name: string }) => {};
  client.create.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  entry.type({ name: 'Plans' });
  const creating = entry.create();
  user.mockReturnValue({ id: 'other', name: 'Ben' });
  answer({ id: 'new', name: 'Plans' });
  await creating;
  expect(calls).toEqual([]);
});
