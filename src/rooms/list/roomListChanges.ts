import { scheduleNativeBadgeSync } from '@/model/account/badgeRequests';
import type { Room, RoomRecordDeletion, RoomSummary } from '@/model/room/room';
import { publishRoomSyncRequest } from '@/model/room/roomEvents';
import { clearedBelow, hasMessageFrom, withFloor } from '@/model/room/roomFloor';
import {
  compareRoomSequence,
  incrementRoomSequence,
  maxRoomSequence,
} from '@/model/room/roomSequence';
import {
  changeListedRoom,
  dropListedRoom,
  putListedRoom,
  subscribeRoomListSnapshots,
} from '@/model/stores/roomListSnapshot';
import { listedRoom } from '@/rooms/listedRoom';
import { isRoomReadOnly } from '@/rooms/roomPermissions';
import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { removeUnsentIn } from '@/storage/documents/unsentInRoom';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';

/** "outdated": another account has signed in meanwhile, so nothing is shown or stored. */
type Outcome<Done> = Done | 'outdated';

type RecordedRoom = Pick<Room, 'id' | 'status' | 'membershipStatus' | 'lastSequence'>;

const isSignedIn = (accountId: string) => useAuthStore.getState().user?.id === accountId;

/** Shows a change at once, and again in every list that arrives before the service has answered. */
async function showUntil<Answer>(answer: Promise<Answer>, show: () => void): Promise<Answer> {
  show();
  return answer.finally(subscribeRoomListSnapshots(show));
}

/** For each room whose pin is being changed: the newest change, and the last confirmed value. */
const pinChanges = new Map<string, { newest: object; confirmed: string | null }>();

/**
 * Pins or unpins a room. A failure undoes only the pin, not other changes of the room, and is thrown if this is
 * the newest change.
 */
export async function setRoomPinned(
  accountId: string,
  roomId: string,
  pinned: boolean,
): Promise<Outcome<'done'>> {
  if (!isSignedIn(accountId)) return 'outdated';
  const key = `${accountId}/${roomId}`;
  const desired = { pinnedAt: pinned ? new Date().toISOString() : null };
  const change = pinChanges.get(key) ?? {
    newest: desired,
    confirmed: listedRoom(accountId, roomId).get()?.pinnedAt ?? null,
  };
  change.newest = desired;
  pinChanges.set(key, change);
  const withPin = (pinnedAt: string | null) => (room: RoomSummary) =>
    room.pinnedAt === pinnedAt ? null : { ...room, pinnedAt };
  const show = (pinnedAt: string | null) => changeListedRoom(accountId, roomId, withPin(pinnedAt));

  const [end] = await Promise.allSettled([
    showUntil(roomAccountClient.updatePreference(roomId, pinned), () => {
      if (change.newest === desired) show(desired.pinnedAt);
    }),
  ]);
  const isNewest = change.newest === desired;
  if (isNewest) pinChanges.delete(key);
  if (!isSignedIn(accountId)) return 'outdated';
  if (end.status === 'fulfilled') change.confirmed = end.value;
  publishRoomSyncRequest('tab-focused');
  if (!isNewest) return 'done';
  show(change.confirmed);
  if (end.status === 'rejected') throw end.reason;
  // If this write fails, the next list from the service has the pin.
  await db.changeRoomSummary(accountId, roomId, withPin(end.value)).catch(() => {});
  return 'done';
}

/** Undoes a refused deletion of history, but keeps a message or read position that arrived since. */
function undoClearing(room: RoomSummary, before: RoomSummary): RoomSummary {
  const wasReadSince = compareRoomSequence(room.lastReadSequence ?? '0', before.lastSequence) > 0;
  return {
    ...room,
    latestMessage: room.latestMessage ?? before.latestMessage,
    lastReadSequence: wasReadSince ? room.lastReadSequence : before.lastReadSequence,
    unreadCount: wasReadSince ? room.unreadCount : room.unreadCount || before.unreadCount,
  };
}

/**
 * Deletes the person's record of a room: at the service, in the list and in the database. For a
 * member, the history is "cleared" and the room stays in the list. Otherwise the room is "removed"
 * with the person's unsent text. If the room's conversation may be open, the caller must call
 * `publishRoomReplicaRevision` afterwards, so that the conversation reloads. A failure is undone in the
 * list, and thrown.
 */
export async function deleteRoomRecord(
  accountId: string,
  room: RecordedRoom,
): Promise<Outcome<'cleared' | 'removed'>> {
  if (!isSignedIn(accountId)) return 'outdated';
  const { id } = room;
  const before = listedRoom(accountId, id).get();
  const stays = !isRoomReadOnly(room);
  const next = incrementRoomSequence(
    maxRoomSequence(room.lastSequence, before?.lastSequence ?? '0'),
  );
  const show = () =>
    stays
      ? changeListedRoom(accountId, id, (now) =>
          now.latestMessage && !hasMessageFrom(now, next) ? clearedBelow(now, next) : null,
        )
      : dropListedRoom(accountId, id);

  try {
    const answer = await showUntil(roomAccountClient.deleteRoomRecord(id, room.lastSequence), show);
    if (!isSignedIn(accountId)) return 'outdated';
    return await storeRecordDeletion(accountId, id, {
      activeMembershipRetained: answer.activeMembershipRetained ?? stays,
      historyFromSequence: answer.historyFromSequence ?? next,
    });
  } catch (error) {
    if (!isSignedIn(accountId)) return 'outdated';
    const now = listedRoom(accountId, id).get();
    if (before && !stays) putListedRoom(accountId, now ?? before);
    else if (before && now) putListedRoom(accountId, undoClearing(now, before));
    throw error;
  } finally {
    if (isSignedIn(accountId)) {
      scheduleNativeBadgeSync();
      publishRoomSyncRequest('tab-focused');
    }
  }
}

/** Deletes the room or its history from the database and the list, as the service has done. */
export async function storeRecordDeletion(
  accountId: string,
  roomId: string,
  { activeMembershipRetained, historyFromSequence: floor }: Required<RoomRecordDeletion>,
): Promise<'cleared' | 'removed'> {
  if (!activeMembershipRetained) {
    await db.removeRoom(accountId, roomId);
    removeUnsentIn(accountId, roomId);
    dropListedRoom(accountId, roomId);
    return 'removed';
  }
  await db.applyRoomHistoryFloor(accountId, roomId, floor);
  await db.changeRoomSummary(accountId, roomId, (room) => withFloor(room, floor));
  changeListedRoom(accountId, roomId, (room) => withFloor(room, floor));
  return 'cleared';
}
