import { mergeListedRoom } from '@/model/room/mergeListedRoom';
import type {
  RoomJoinRequest,
  RoomListItem,
  RoomMessage,
  RoomSequence,
  RoomSummary,
} from '@/model/room/room';
import { applyIncomingRoomMessageUnread } from '@/model/room/roomAgents';
import { isBelowFloor } from '@/model/room/roomFloor';
import { hasLeftRoom } from '@/model/room/roomMembership';
import { withReadMark } from '@/model/room/roomReadMark';
import { compareRoomSequence, maxRoomSequence } from '@/model/room/roomSequence';
import { createListeners } from '@/model/screen/eventBus';
import { toMs } from '@/model/text/time';

export interface RoomListSnapshot {
  /** In display order. */
  rooms: RoomSummary[];
  /** The account's own requests to join a room. */
  pendingRequests: RoomJoinRequest[];
}

interface BodyPreview {
  /** The room's newest message at the time when the preview was chosen, as JSON. */
  madeFor: string;
  message: RoomMessage | null;
}

const snapshots = new Map<string, RoomListSnapshot>();
/** The messages that `setRoomBodyPreview` has stored for each account, by room id. */
const bodyPreviews = new Map<string, Map<string, BodyPreview>>();
const { publish: notify, subscribe } = createListeners();

const isNewer = (a: string | undefined, b: string | undefined): boolean =>
  compareRoomSequence(a ?? '0', b ?? '0') > 0;

const activityMs = (room: RoomSummary): number =>
  toMs(room.latestMessage?.createdAt ?? room.updatedAt);

/**
 * Sorts pinned rooms first, the most recently pinned one at the top. The others are sorted by their newest
 * message. If a room is listed twice, the entry with the greater sequence is used.
 */
export function sortRoomListItems(items: readonly RoomSummary[]): RoomSummary[] {
  const byId = new Map<string, RoomSummary>();
  for (const item of items) {
    const held = byId.get(item.id);
    if (!held || isNewer(item.lastSequence, held.lastSequence)) byId.set(item.id, item);
  }
  return [...byId.values()].sort(
    (a, b) =>
      Number(Boolean(b.pinnedAt)) - Number(Boolean(a.pinnedAt)) ||
      toMs(b.pinnedAt) - toMs(a.pinnedAt) ||
      activityMs(b) - activityMs(a) ||
      (a.id < b.id ? -1 : 1),
  );
}

export const getRoomListSnapshot = (
  accountId: string | null | undefined,
): RoomListSnapshot | null => (accountId && snapshots.get(accountId)) || null;

interface RoomView {
  accountId: string;
  roomId: string;
}

const views = new Set<RoomView>();

const isOnShow = (accountId: string, roomId: string): boolean =>
  [...views].some((view) => view.accountId === accountId && view.roomId === roomId);

/**
 * Call this when the user opens a room. Nothing in the room counts as unread until the returned function is
 * called.
 */
export function showRoomAsRead(accountId: string, roomId: string): () => void {
  const view = { accountId, roomId };
  views.add(view);
  // Stores the room again, so that `asListed` counts it as read.
  changeListedRoom(accountId, roomId, (room) => (room.unreadCount ? room : null));
  return () => {
    views.delete(view);
    // Messages after the read mark count as unread again.
    changeListedRoom(accountId, roomId, (room) =>
      room.lastReadSequence ? withReadMark(room, room.lastReadSequence) : null,
    );
  };
}

/**
 * Whether a room counts as unread. A room that the user has left doesn't: its read mark can no longer be
 * reported, so the room would stay unread for ever.
 */
const isUnread = (accountId: string, room: RoomSummary): boolean =>
  !isOnShow(accountId, room.id) && !hasLeftRoom(room) && (room.unreadCount ?? 0) > 0;

/** The rooms as a list shows them: sorted, and with an unread count of 0 or 1. */
export const asListed = (accountId: string, rooms: readonly RoomSummary[]): RoomSummary[] =>
  sortRoomListItems(
    rooms.map((room) => ({ ...room, unreadCount: isUnread(accountId, room) ? 1 : 0 })),
  );

export function setRoomListSnapshot(accountId: string, snapshot: RoomListSnapshot): void {
  if (!accountId) return;
  const rooms = asListed(accountId, snapshot.rooms);
  snapshots.set(accountId, { ...snapshot, rooms });
  const listed = new Set(rooms.map((room) => room.id));
  const previews = bodyPreviews.get(accountId);
  for (const roomId of previews?.keys() ?? []) {
    if (!listed.has(roomId)) previews?.delete(roomId);
  }
  notify();
}

/** Merges the service's list with the shown one, in which some rooms may be newer. */
export function mergeRoomListSnapshot(
  previous: RoomListSnapshot | null,
  next: RoomListSnapshot,
): RoomListSnapshot {
  const held = new Map(previous?.rooms.map((room) => [room.id, room]));
  return {
    ...next,
    rooms: sortRoomListItems(next.rooms.map((room) => mergeListedRoom(room, held.get(room.id)))),
  };
}

/**
 * Returns the room with `message` as its latest one. Returns null if the room already has this message or a
 * newer one, or if the message belongs to deleted history.
 */
export function withLatestMessage(room: RoomSummary, message: RoomMessage): RoomSummary | null {
  if (isBelowFloor(room, message.sequence)) return null;
  if (room.latestMessage && !isNewer(message.sequence, room.latestMessage.sequence)) return null;
  return {
    ...room,
    latestMessage: message,
    lastSequence: maxRoomSequence(room.lastSequence, message.sequence),
    updatedAt: message.createdAt,
  };
}

/** Like `withLatestMessage`, for a message that has just arrived. The room may become unread. */
export function withIncomingMessage(
  room: RoomSummary,
  message: RoomMessage,
  accountId: string,
): RoomSummary | null {
  const changed = withLatestMessage(room, message);
  return changed && { ...changed, ...applyIncomingRoomMessageUnread(room, message, accountId) };
}

export function applyRoomMessageToListSnapshot(accountId: string, message: RoomMessage): void {
  changeListedRoom(accountId, message.roomId, (room) =>
    withIncomingMessage(room, message, accountId),
  );
}

export function applyRoomReadToListSnapshot(
  accountId: string,
  roomId: string,
  sequence: RoomSequence,
): void {
  changeListedRoom(accountId, roomId, (room) => withReadMark(room, sequence));
}

/** Replaces a room in the list by the result of `change`. If this is null, the room stays as it is. */
export function changeListedRoom(
  accountId: string,
  roomId: string,
  change: (room: RoomSummary) => RoomSummary | null,
): void {
  const snapshot = getRoomListSnapshot(accountId);
  const room = snapshot?.rooms.find((item) => item.id === roomId);
  const changed = room && change(room);
  if (!snapshot || !changed) return;
  setRoomListSnapshot(accountId, {
    ...snapshot,
    rooms: snapshot.rooms.map((item) => (item === room ? changed : item)),
  });
}

export function putListedRoom(accountId: string, room: RoomSummary): void {
  const { rooms = [], pendingRequests = [] } = getRoomListSnapshot(accountId) ?? {};
  const others = rooms.filter(({ id }) => id !== room.id);
  setRoomListSnapshot(accountId, { rooms: [room, ...others], pendingRequests });
}

/** Lists a room that the person has just created. An event may have listed the room before, with newer values. */
export function listCreatedRoom(accountId: string, room: RoomListItem): void {
  if (getRoomListSnapshot(accountId)?.rooms.some(({ id }) => id === room.id)) return;
  putListedRoom(accountId, { latestMessage: null, avatarMembers: [], ...room });
}

export function dropListedRoom(accountId: string, roomId: string): void {
  const snapshot = getRoomListSnapshot(accountId);
  if (!snapshot?.rooms.some(({ id }) => id === roomId)) return;
  const rooms = snapshot.rooms.filter(({ id }) => id !== roomId);
  setRoomListSnapshot(accountId, { ...snapshot, rooms });
}

export const subscribeRoomListSnapshots = subscribe;

export function clearRoomListSnapshots(): void {
  snapshots.clear();
  bodyPreviews.clear();
  notify();
}

/**
 * The list shows a message of each room as a preview. If the newest message can't be shown there, call this
 * with the `message` to show instead, or with null if the room has none that can be shown.
 */
export function setRoomBodyPreview(
  accountId: string,
  roomId: string,
  newest: RoomMessage,
  message: RoomMessage | null,
): void {
  if (!accountId) return;
  const previews = bodyPreviews.get(accountId) ?? new Map<string, BodyPreview>();
  bodyPreviews.set(accountId, previews);
  previews.set(roomId, { madeFor: JSON.stringify(newest), message });
}

/**
 * Returns the message that `setRoomBodyPreview` has stored, or undefined if the room has a newer message by
 * now.
 */
export function getRoomBodyPreview(
  accountId: string | null | undefined,
  roomId: string,
  newest: RoomMessage | null | undefined,
): RoomMessage | null | undefined {
  if (!accountId || !newest) return undefined;
  const preview = bodyPreviews.get(accountId)?.get(roomId);
  return preview?.madeFor === JSON.stringify(newest) ? preview.message : undefined;
}
