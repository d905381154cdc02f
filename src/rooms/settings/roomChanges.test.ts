import { expect, test, vi } from 'vitest';
import type { RoomMember } from '@/model/room/room';
import {
  dissolveRoom,
  leaveRoom,
  removeRoomMember,
  resetInvitation,
  reviewJoinRequest,
} from './roomChanges';
import { BEN, serviceUrl, startRoom } from './testing/startRoom';

vi.mock('@/service/http/serverAddress', () => ({ getServerUrl: () => serviceUrl() }));

type World = Awaited<ReturnType<typeof startRoom>>;

const remove = ({ control, ports }: World) => {
  const ben = control.roomMembers('r')[1] as RoomMember;
  control.removeRoomMember('r', 'Ben', 'left');
  return removeRoomMember(ports, 'r', ben.id);
};

const review = (decision: 'approve' | 'reject') => (world: World) => {
  const request = world.apply('1');
  world.control.approveJoinRequests('r');
  return reviewJoinRequest(world.ports, 'r', request, decision);
};

test.each<[string, 'done' | 'failed', (world: World) => Promise<unknown>]>([
  ['removing a member who has left', 'done', remove],
  [
    'removing a member without permission',
    'failed',
    (world) => {
      vi.spyOn(world.ports, 'removeMember').mockRejectedValue({ status: 403 });
      return remove(world);
    },
  ],
  ['approving a request that was approved', 'done', review('approve')],
  ['rejecting a request that was approved', 'failed', review('reject')],
  [
    'dissolving a room that is dissolved',
    'done',
    ({ control, ports }) => {
      control.changeRoom('r', { status: 'archived' });
      return dissolveRoom(ports, 'r');
    },
  ],
  [
    'leaving a room that the person has left',
    'done',
    async ({ control, ports, signIn }) => {
      await signIn(BEN);
      control.removeRoomMember('r', 'Ben', 'left');
      return leaveRoom(ports, 'r');
    },
  ],
])('if another device acted first, %s counts as %s', async (_, outcome, act) => {
  const done = act(await startRoom()).then(() => 'done');
  expect(await done.catch(() => 'failed')).toBe(outcome);
});

test('after a lost answer, the link is not reset twice, and the new link is returned', async () => {
  const { control, ports } = await startRoom();
  const shown = await ports.getInviteLink('r');
  control.next('POST */reset', { type: 'loseAnswer' });
  const { url } = await resetInvitation(ports, 'r', shown);
  expect(url).toContain(control.roomInviteToken('r'));
  expect(url).not.toBe(shown.url);
  expect(control.requests('POST */reset')).toHaveLength(1);
});
