import { expect, test, vi } from 'vitest';
import { publishRoomReplicaRevision, publishRoomSyncRequest } from '@/model/room/roomEvents';
import { roomApprovalCounts } from '@/rooms/approvals/roomApprovalCounts';
import { watchRoomApprovals } from '@/rooms/approvals/watchRoomApprovals';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';

const asked = vi.spyOn(roomAccountClient, 'listPendingJoinRequests');
const settled = () => new Promise(setImmediate);
const requests = (count: number) => Array(count).fill({});

test('a count stays after a network error, but becomes 0 when the user loses the room', async () => {
  asked.mockReset().mockResolvedValueOnce(requests(3));
  const stops = [watchRoomApprovals('me', 'a'), watchRoomApprovals('me', 'a')];
  const counts = [];
  for (const failure of [new Error('offline'), { status: 403 }]) {
    await settled();
    counts.push(roomApprovalCounts.get('me', 'a'));
    asked.mockRejectedValueOnce(failure);
    publishRoomReplicaRevision('another room', []);
    publishRoomReplicaRevision('a', ['messages']);
    publishRoomReplicaRevision('a', ['messages', 'inventory']);
  }
  await settled();
  expect([...counts, roomApprovalCounts.get('me', 'a')]).toEqual([3, 3, 0]);

  for (const stop of stops) stop();
  publishRoomSyncRequest('tab-focused');
  expect(asked).toHaveBeenCalledTimes(3);
});

test('if two answers arrive in the wrong order, the later request counts', async () => {
  let answerFirst = (_requests: unknown[]) => {};
  const first = roomApprovalCounts.refresh('me', 'b', () => new Promise((r) => (answerFirst = r)));
  await roomApprovalCounts.refresh('me', 'b', async () => requests(1));
  answerFirst(requests(5));
  await first;
  expect(roomApprovalCounts.get('me', 'b')).toBe(1);
});
