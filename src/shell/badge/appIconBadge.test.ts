/*
 * Checks that messages in a room or session on show stay out of the icon's number until the person
 * leaves it. Each test starts the real badge updates, puts a spy in place of the platform call
 * that sets the number, and follows the last number passed to it.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { scheduleNativeBadgeSync } from '@/model/account/badgeRequests';
import type { RoomMessage, RoomSummary } from '@/model/room/room';
import type { Session } from '@/model/session/session';
import {
  applyRoomMessageToListSnapshot,
  setRoomListSnapshot,
  showRoomAsRead,
} from '@/model/stores/roomListSnapshot';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { systemPush } from '@/platform/push';
import { showSessionAsRead } from '@/projects/sessionUnreadCounts';
import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { keepIconBadgeUpToDate } from './appIconBadge';

test('a room that the person leaves with an unread message is counted on the icon, as on the tab', async () => {
  const icon = vi.spyOn(systemPush, 'setBadgeCount').mockResolvedValue(true);
  // The updates start here, before the lists change. The function that stops them runs when the
  // test ends, so they do not react to the next test.
  onTestFinished(keepIconBadgeUpToDate());
  useAuthStore.setState({ user: { id: 'me', name: 'Me' } });
  const room = { id: 'r', lastSequence: '1', lastReadSequence: '1', historyFromSequence: '1' };
  setRoomListSnapshot('me', { rooms: [room as RoomSummary], pendingRequests: [] });
  const leave = showRoomAsRead('me', 'r');
  applyRoomMessageToListSnapshot('me', {
    id: 'm',
    roomId: 'r',
    sequence: '2',
    createdAt: '2030-01-01T00:00:00Z',
    author: { principalType: 'human', ownerUserId: 'ben' },
  } as RoomMessage);
  // Updates run after a delay, hence the waiting. Seeing 0 first shows that message 2 did not
  // count while the room was open, so the later 1 comes from leaving.
  await vi.waitFor(() => expect(icon).toHaveBeenLastCalledWith(0));
  leave();
  await vi.waitFor(() => expect(icon).toHaveBeenLastCalledWith(1));
});

test('a conversation that the person leaves with unread messages is counted on the icon', async () => {
  const icon = vi.spyOn(systemPush, 'setBadgeCount').mockResolvedValue(true);
  onTestFinished(keepIconBadgeUpToDate());
  const session = { id: 's', attentionCount: 2, userState: {} } as Session;
  // The icon's count takes its sessions from the database, not from the store that is filled
  // below.
  vi.spyOn(db, 'getPossiblyUnreadSessions').mockResolvedValue([session]);
  // Without a user, the room list of "me" is not counted, so the 2 at the end comes from the
  // session alone.
  useAuthStore.setState({ user: null });
  const leave = showSessionAsRead('s');
  useSessionsStore.setState({ sessions: [session] });
  scheduleNativeBadgeSync();
  await vi.waitFor(() => expect(icon).toHaveBeenLastCalledWith(0));
  leave();
  await vi.waitFor(() => expect(icon).toHaveBeenLastCalledWith(2));
});
