import { signedInId } from '@/desktop/host/events';
import {
  awaitUnstoredRooms,
  newestMessagesStored,
  openRoom,
  openRoomLoaded,
} from '@/desktop/host/openRooms';
import type { Operations } from '@/desktop/host/operations/operation';
import { type ListAnswer, listAnswers } from '@/model/account/listAnswers';
import { boundTo } from '@/model/async/boundTo';
import type { RoomMessageDraft, RoomSequence } from '@/model/room/room';
import { publishRoomLocalRead } from '@/model/room/roomEvents';
import {
  decrementRoomSequence,
  incrementRoomSequence,
  isAfterRoomSequence,
  maxRoomSequence,
} from '@/model/room/roomSequence';
import { holdsMessages } from '@/model/room/roomWindow';
import { DesktopHostError } from '@/platform/desktopHost/call';
import type { RoomConversation } from '@/rooms/conversation/roomConversationState';
import { localRoomDetail } from '@/rooms/storedRoom';
import { db } from '@/storage/database/db';
import type { RoomMessageWindow } from '@/storage/rooms/roomMessageStore';
import { patientRoomClient } from '@/sync/account/clients/patientRoomClient';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import {
  fetchMissingMessages,
  fetchOlderMessages,
  type RoomHistoryPorts,
} from '@/sync/replica/rooms/roomHistory';

/**
 * Waits until the service has answered with the list of rooms, and fails if it doesn't. Until then,
 * the account may have rooms although the database has none.
 */
function untilRoomListKnown(): Promise<void> {
  return new Promise((resolve, reject) => {
    const settle = (answer: ListAnswer): boolean => {
      if (answer === 'awaited') return false;
      if (answer === 'answered') resolve();
      else {
        reject(new DesktopHostError('NETWORK_UNAVAILABLE', 'The rooms are not known yet.', true));
      }
      return true;
    };
    if (settle(listAnswers.getState().rooms)) return;
    const unsubscribe = listAnswers.subscribe(({ rooms }) => {
      if (settle(rooms)) unsubscribe();
    });
  });
}

/** Fails if the room could not be loaded: an empty database then does not mean an empty room. */
function failIfUnknown(room: Pick<RoomConversation, 'getState'> | undefined): void {
  if (room?.getState().state !== 'failed') return;
  throw new DesktopHostError('NETWORK_UNAVAILABLE', 'The room is not known yet.', true);
}

/**
 * Returns the range of the newest messages that are stored without a gap: they lie between `after` and
 * `before`. Returns null if no messages are stored.
 */
async function storedWithoutGap(
  accountId: string,
  roomId: string,
): Promise<Record<'after' | 'before', RoomSequence> | null> {
  let syncState = await db.getRoomSyncState(accountId, roomId);
  if (!holdsMessages(syncState)) {
    failIfUnknown(await openRoomLoaded(roomId));
    syncState = await db.getRoomSyncState(accountId, roomId);
  }
  if (!holdsMessages(syncState)) return null;
  const { windowStartSequence, windowEndSequence } = syncState;
  // A new message is stored before the sync state includes it. So messages that directly follow
  // `windowEndSequence` are included here.
  let before = incrementRoomSequence(windowEndSequence);
  const newer = await db.getRoomMessages(accountId, roomId, { after: windowEndSequence });
  for (const { sequence } of newer) {
    if (sequence !== before) break;
    before = incrementRoomSequence(sequence);
  }
  return { after: decrementRoomSequence(windowStartSequence), before };
}

const historyOf = (accountId: string): RoomHistoryPorts => {
  const isWanted = () => signedInId() === accountId;
  return { accountId, api: patientRoomClient(), store: boundTo(db, isWanted), isWanted };
};

export const roomQueries: Operations = {
  /**
   * The service's list updates only the summary of a stored room, not its details. So fields that both have
   * are taken from the summary.
   */
  async getRoomSummaries(accountId: string) {
    let rooms = await db.getRoomSummaries(accountId);
    // Rooms that the person only visits are not in the service's list. If no other room is stored, that
    // list may still be on its way.
    if (rooms.every(({ isVisited }) => isVisited)) {
      await untilRoomListKnown();
      rooms = await db.getRoomSummaries(accountId);
    }
    // After a sign-in, a room can be opened before the list of rooms is stored.
    if (await awaitUnstoredRooms(rooms)) rooms = await db.getRoomSummaries(accountId);
    return rooms.map((room) => ({ ...room, roomDetail: localRoomDetail(room) }));
  },

  getRoomJoinRequests: (accountId: string) => db.getRoomJoinRequests(accountId),

  async getRoomMembers(accountId: string, roomId: string) {
    const room = openRoom(accountId, roomId);
    const stored = await db.getRoomMembers(accountId, roomId);
    if (stored.length > 0) return stored;
    await room.loaded();
    failIfUnknown(openRoom(accountId, roomId));
    return db.getRoomMembers(accountId, roomId);
  },

  /**
   * Reads only from the newest messages that are stored without a gap. If the page lies before them, older
   * messages are first fetched from the service.
   */
  async getRoomMessages(accountId: string, roomId: string, page: RoomMessageWindow) {
    await newestMessagesStored(roomId);
    let stored = await storedWithoutGap(accountId, roomId);
    if (
      stored &&
      page.before &&
      !isAfterRoomSequence(page.before, incrementRoomSequence(stored.after))
    ) {
      await fetchOlderMessages(historyOf(accountId), roomId);
      stored = await storedWithoutGap(accountId, roomId);
    }
    if (!stored) return [];
    const { after = stored.after, before = stored.before, limit } = page;
    const bounds = {
      after: maxRoomSequence(after, stored.after),
      before: isAfterRoomSequence(before, stored.before) ? stored.before : before,
    };
    if (page.after === undefined) {
      return db.getRoomMessages(accountId, roomId, { ...bounds, limit });
    }
    // After `page.after`, the oldest messages are wanted. The database's own limit would keep the newest.
    return (await db.getRoomMessages(accountId, roomId, bounds)).slice(0, limit);
  },

  getRoomSyncState: (accountId: string, roomId: string) => db.getRoomSyncState(accountId, roomId),
};

export const roomConversationOperations: Operations = {
  async 'room.message.send'({ roomId, message }: { roomId: string; message: RoomMessageDraft }) {
    return { message: await openRoom(signedInId() ?? '', roomId).sendMessage(message) };
  },

  /**
   * Marks all messages up to `lastReadSequence` as read. Messages that are missing in the database are
   * fetched first.
   */
  async 'room.readState.update'(read: { roomId: string; lastReadSequence: RoomSequence }) {
    const accountId = signedInId() ?? '';
    await fetchMissingMessages(historyOf(accountId), read.roomId, { onlyGaps: true });
    if (signedInId() !== accountId) return;
    publishRoomLocalRead(read.roomId, read.lastReadSequence);
    await roomAccountClient.updateReadState(read.roomId, read.lastReadSequence);
  },
};
