import { expect, test } from 'vitest';
import { hostWorld, ROOM } from '@/desktop/rooms/testing/hostWorld';
import { desktopRoomManagementClient as client } from './desktopRoomManagementClient';

test('the window knows how many members and requests its host could not read', async () => {
  const { control } = await hostWorld();
  expect((await client.listMembers(ROOM)).dropped).toBeUndefined();
  const unreadable = [{ id: null }];
  control.next('GET */members', { type: 'alter', answer: { memberships: unreadable } });
  expect((await client.listMembers(ROOM)).dropped).toBe(1);
  control.next('GET */join-requests', { type: 'alter', answer: { joinRequests: unreadable } });
  expect((await client.listPendingJoinRequests(ROOM)).dropped).toBe(1);
});
