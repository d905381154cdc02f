import { keepingHeld, type ReadList } from '@/model/read/answers';
import type { Room, RoomMember, RoomPrincipalType, RoomSummary } from '@/model/room/room';
import { maxRoomSequence } from '@/model/room/roomSequence';
import type { db } from '@/storage/database/db';
import { removeRoomDraft } from '@/storage/documents/roomDrafts';

export type StoredRoomStore = Pick<
  typeof db,
  | 'getRoomSummaries'
  | 'changeRoomSummary'
  | 'upsertRoomSummaries'
  | 'getRoomMembers'
  | 'replaceRoomMembers'
  | 'removeRoom'
>;

/** A room as its own requests tell it. */
export interface RoomContext {
  room: Room;
  /** Null: the user has none. Undefined: the room itself has not been asked for yet. */
  membershipId: string | null | undefined;
  members: ReadList<RoomMember>;
}

/** The list renews a summary but not its `roomDetail`, so where both speak the summary holds. */
export function localRoomDetail(item: RoomSummary): Room {
  const { id, name, status, visibility, joinPolicy, roomDetail } = item;
  return {
    description: '',
    ...roomDetail,
    id,
    name,
    status,
    visibility,
    joinPolicy,
    membershipStatus: item.membershipStatus ?? roomDetail?.membershipStatus,
    lastSequence: maxRoomSequence(item.lastSequence, roomDetail?.lastSequence ?? '0'),
    historyFromSequence: maxRoomSequence(
      item.historyFromSequence,
      roomDetail?.historyFromSequence ?? '1',
    ),
  };
}

export const contextOf = (summary: RoomSummary): Omit<RoomContext, 'members'> => ({
  room: localRoomDetail(summary),
  membershipId: summary.membershipId,
});

/** Null for a room that the phone does not hold. */
export async function readStoredRoom(
  store: Pick<StoredRoomStore, 'getRoomSummaries' | 'getRoomMembers'>,
  accountId: string,
  roomId: string,
): Promise<RoomContext | null> {
  const [summaries, rows] = await Promise.all([
    store.getRoomSummaries(accountId),
    store.getRoomMembers(accountId, roomId),
  ]);
  const summary = summaries.find(({ id }) => id === roomId);
  if (!summary) return null;
  return { ...contextOf(summary), members: rows.map(({ payload }) => payload) };
}

/** The floor of the history stays as stored: the replica raises it, and removes what lies below. */
function withFetched(held: RoomSummary, { room, membershipId, members }: RoomContext): RoomSummary {
  const { name, status, visibility, joinPolicy } = room;
  const count = (type: RoomPrincipalType) =>
    members.filter(({ principalType }) => principalType === type).length;
  // An empty list is one that the user may not see.
  const isWhole = members.length > 0 && !members.dropped;
  const isStranger = membershipId === null && !room.membershipStatus;
  return {
    ...held,
    name,
    status,
    visibility,
    joinPolicy,
    membershipId,
    roomDetail: room,
    ...(isWhole && { humanCount: count('human'), agentCount: count('agent') }),
    membershipStatus: room.membershipStatus ?? held.membershipStatus,
    lastSequence: maxRoomSequence(held.lastSequence, room.lastSequence),
    isVisited: isStranger && held.isVisited,
  };
}

function newSummary(room: Room): RoomSummary {
  const { id, name, status, visibility, joinPolicy, lastSequence, historyFromSequence } = room;
  return {
    id,
    name,
    status,
    visibility,
    joinPolicy,
    lastSequence,
    historyFromSequence,
    humanCount: 0,
    agentCount: 0,
    membershipRole: 'member',
    pinnedAt: null,
    updatedAt: new Date().toISOString(),
    isVisited: true,
  };
}

/** With `onlyIfStored`, a room that has left the phone meanwhile does not come back. */
export async function storeFetchedRoom(
  store: StoredRoomStore,
  accountId: string,
  fetched: RoomContext,
  { onlyIfStored = false } = {},
): Promise<void> {
  const roomId = fetched.room.id;
  if (!(await store.changeRoomSummary(accountId, roomId, (held) => withFetched(held, fetched)))) {
    if (onlyIfStored) return;
    await store.upsertRoomSummaries(accountId, [withFetched(newSummary(fetched.room), fetched)]);
  }
  const rows = fetched.members.dropped ? await store.getRoomMembers(accountId, roomId) : [];
  const members = keepingHeld(
    fetched.members,
    rows.map(({ payload }) => payload),
  );
  await store.replaceRoomMembers(
    accountId,
    roomId,
    members.map((payload) => ({ id: payload.id, roomId, payload })),
  );
}

/** Nothing stays on the phone of a room that the user may no longer see. Never fails. */
export async function dropForbiddenRoom(
  store: Pick<StoredRoomStore, 'removeRoom'>,
  accountId: string,
  roomId: string,
): Promise<void> {
  await store.removeRoom(accountId, roomId).catch(() => {});
  removeRoomDraft(accountId, roomId);
}
