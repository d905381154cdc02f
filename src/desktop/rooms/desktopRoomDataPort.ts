import * as read from '@/model/read/fields';
import {
  readJoinRequest,
  readRoom as readRoomDetail,
  readRoomMember,
  readRoomMessage,
  readRoomSummary,
} from '@/model/read/readRoom';
import { readNotificationPreferences } from '@/model/read/readRoomSettings';
import { allOf, memberOf, strictly } from '@/model/read/shape';
import type {
  Room,
  RoomMember,
  RoomMessage,
  RoomMessageDraft,
  RoomNotificationPreferences,
  RoomSequence,
} from '@/model/room/room';
import { isAfterRoomSequence, maxRoomSequence } from '@/model/room/roomSequence';
import type { RoomListSnapshot } from '@/model/stores/roomListSnapshot';
import { isRecord } from '@/model/value/isRecord';
import { createDesktopPort, DesktopHostError } from '@/platform/desktopHost/call';
import type { RoomMessageQuery } from '@/sync/account/clients/roomAccountClient';

/** If the host fails, the error has the host's code. */
export class DesktopRoomDataError extends DesktopHostError {
  override name = 'DesktopRoomDataError';
}

const LOSSES = ['FORBIDDEN', 'AUTH_REQUIRED', 'NOT_FOUND'] as const;

/** Returns why the room can't be read any more, or undefined if the failure has another reason. */
export const desktopRoomLoss = (error: unknown) =>
  error instanceof DesktopHostError ? LOSSES.find((code) => code === error.code) : undefined;

const projection = createDesktopPort({
  prefix: 'desktop-room-projection',
  Failure: DesktopRoomDataError,
  unavailable: 'Desktop Room projection bridge is unavailable.',
});
const command = createDesktopPort({
  prefix: 'desktop-room-command',
  Failure: DesktopRoomDataError,
  unavailable: 'Desktop Room account bridge is unavailable.',
});

const LONGEST_ID = 191;
const LARGEST_PAGE = 999;
const USUAL_PAGE = 50;

const badInput = (message = 'Desktop Room request is invalid.') =>
  new DesktopRoomDataError('INVALID_INPUT', message);
const badOutput = () =>
  new DesktopRoomDataError('INVALID_OUTPUT', 'Desktop Room projection is invalid.');

function checkId(name: 'accountId' | 'roomId', id: unknown): void {
  const isId = typeof id === 'string' && id.length > 0 && id.length <= LONGEST_ID;
  if (!isId) throw badInput(`${name} is invalid.`);
}

const decimal = read.matching(/^\d+$/);

const readItem = strictly(readRoomSummary, {
  id: read.nonEmptyText,
  name: read.text,
  // May be missing, but not unreadable.
  avatarMembers: (value) => value === undefined || Array.isArray(value) || undefined,
});
const readDetail = strictly(readRoomDetail, {
  id: read.nonEmptyText,
  name: read.text,
  status: read.text,
  lastSequence: decimal,
});
const readMember = strictly(readRoomMember, {
  id: read.nonEmptyText,
  displayAlias: read.text,
  principalType: read.text,
});
const readRequest = strictly(readJoinRequest, {
  id: read.nonEmptyText,
  roomId: read.nonEmptyText,
  roomName: read.text,
  status: read.oneOf('pending'),
  createdAt: read.text,
});
const messageOf = (roomId: string) => strictly(readRoomMessage, { roomId: read.oneOf(roomId) });

/**
 * Fails if any record in the answer is unreadable. If the record were just left out, it would seem to be
 * deleted.
 */
function readOrFail<Value>(value: unknown, reader: read.Reader<Value>): Value {
  const result = reader(value);
  if (result === undefined) throw badOutput();
  return result;
}

interface DesktopRoom {
  room: Room;
  /** Null if the account is not a member. Undefined if the host does not know yet. */
  membershipId: string | null | undefined;
}

interface DesktopRoomPage {
  /** The oldest message comes first. */
  messages: RoomMessage[];
  hasMore: boolean;
}

async function readMembers(accountId: string, roomId: string): Promise<RoomMember[]> {
  checkId('accountId', accountId);
  checkId('roomId', roomId);
  const readRow: read.Reader<RoomMember> = (row) =>
    isRecord(row) && row.roomId === roomId ? readMember(row.payload) : undefined;
  return readOrFail(await projection.data('getRoomMembers', [accountId, roomId]), allOf(readRow));
}

async function readRoom(accountId: string, roomId: string): Promise<DesktopRoom> {
  checkId('accountId', accountId);
  checkId('roomId', roomId);
  const listed = await projection.data('getRoomSummaries', [accountId]);
  const index = readOrFail(listed, allOf(readItem)).findIndex(({ id }) => id === roomId);
  if (index < 0) {
    // The list may lack a room that exists. Requesting the room's members makes the host load the room, so
    // that a later read finds it. If the service refuses, this request fails with the reason.
    await readMembers(accountId, roomId);
    throw new DesktopRoomDataError('NOT_FOUND', 'Room is not in the Desktop projection.');
  }
  // The raw record is needed here, because `readItem` has filled in default values for missing fields.
  const item = (listed as Record<string, unknown>[])[index] ?? {};
  if (item.isHidden) throw new DesktopRoomDataError('NOT_FOUND', 'The service hides the room.');
  const detail = readOrFail(item.roomDetail ?? item, readDetail);
  if (detail.id !== roomId) throw badOutput();
  return {
    room: {
      ...detail,
      lastSequence: maxRoomSequence(detail.lastSequence, readOrFail(item.lastSequence, decimal)),
    },
    membershipId:
      item.membershipId === undefined
        ? undefined
        : readOrFail(item.membershipId, read.nullable(read.text)),
  };
}

/**
 * Whether there are messages before the oldest one that the host has returned. The service may have some. The host too:
 * while it fetches new messages, the range of messages that `syncState` describes may begin earlier than the returned ones.
 */
function hasOlder(syncState: unknown, oldest: RoomMessage | undefined): boolean {
  if (syncState === null) return false;
  const start = memberOf('windowStartSequence', decimal)(syncState);
  const isLater = !!oldest && !!start && isAfterRoomSequence(oldest.sequence, start);
  return readOrFail(syncState, memberOf('hasOlder', read.flag)) || isLater;
}

async function readMessages(
  accountId: string,
  roomId: string,
  { after, before, limit = USUAL_PAGE }: RoomMessageQuery = {},
): Promise<DesktopRoomPage> {
  checkId('accountId', accountId);
  checkId('roomId', roomId);
  const isPage =
    Number.isSafeInteger(limit) &&
    limit >= 1 &&
    limit <= LARGEST_PAGE &&
    [after, before].every((bound) => bound === undefined || typeof bound === 'string') &&
    (after === undefined || before === undefined);
  if (!isPage) throw badInput();
  const bounds = { ...(after !== undefined && { after }), ...(before !== undefined && { before }) };
  const [listed, syncState] = await Promise.all([
    // Requests one message more than needed, to find out whether there are more.
    projection.data('getRoomMessages', [accountId, roomId, { ...bounds, limit: limit + 1 }]),
    projection.data('getRoomSyncState', [accountId, roomId]),
  ]);
  const messages = readOrFail(listed, allOf(messageOf(roomId)));
  if (messages.length > limit) {
    return {
      messages: before === undefined ? messages.slice(0, limit) : messages.slice(-limit),
      hasMore: true,
    };
  }
  return { messages, hasMore: before !== undefined && hasOlder(syncState, messages[0]) };
}

/** Returns a plain copy, because only JSON can be passed to the host. */
function copyOf(message: RoomMessageDraft): object {
  let copy: unknown;
  try {
    copy = JSON.parse(JSON.stringify(message));
  } catch {
    throw badInput();
  }
  if (!isRecord(copy)) throw badInput();
  return copy;
}

/** Reads and changes the account's rooms through the desktop's host. */
export const desktopRoomDataPort = {
  async readList(accountId: string): Promise<RoomListSnapshot> {
    checkId('accountId', accountId);
    const [rooms, requests] = await Promise.all([
      projection.data('getRoomSummaries', [accountId]),
      projection.data('getRoomJoinRequests', [accountId]),
    ]);
    return {
      rooms: readOrFail(rooms, allOf(readItem)).filter(({ isVisited }) => !isVisited),
      pendingRequests: readOrFail(requests, allOf(readRequest)),
    };
  },

  readRoom,
  readMembers,
  readMessages,

  /** Returns the time of the pin, or null. */
  async updatePreference(roomId: string, pinned: boolean): Promise<string | null> {
    const answer = await command.account('room.preferences.update', { roomId, pinned });
    return readOrFail(answer, memberOf('pinnedAt', read.nullable(read.text)));
  },

  async updateNotificationPreferences(
    roomId: string,
    preferences: Partial<RoomNotificationPreferences>,
  ): Promise<RoomNotificationPreferences> {
    const answer = await command.account('room.preferences.update', { roomId, ...preferences });
    return readOrFail(answer, strictly(readNotificationPreferences, {}));
  },

  /** Dissolves the room for everybody. */
  async deleteRoom(roomId: string): Promise<void> {
    await command.account('room.delete', { roomId });
  },

  /** Removes the room from this person's list. */
  async deleteRoomRecord(roomId: string): Promise<void> {
    await command.account('room.record.delete', { roomId });
  },

  async leaveRoom(roomId: string): Promise<void> {
    await command.account('room.leave', { roomId });
  },

  async sendMessage(roomId: string, message: RoomMessageDraft): Promise<RoomMessage> {
    const answer = await command.account('room.message.send', { roomId, message: copyOf(message) });
    return readOrFail(answer, memberOf('message', messageOf(roomId)));
  },

  async updateReadState(roomId: string, lastReadSequence: RoomSequence): Promise<void> {
    await command.account('room.readState.update', { roomId, lastReadSequence });
  },
};

/** Asks the service, while `readMembers` reads the host's copy. */
async function fetchMembers(roomId: string): Promise<RoomMember[]> {
  const answer = await command.account('room.members.list', { roomId });
  return readOrFail(answer, memberOf('memberships', allOf(readMember)));
}

/** The host's operations for one account's open conversation. */
export function bindDesktopRoomConversationPort(accountId: string) {
  checkId('accountId', accountId);
  const { sendMessage, updateReadState } = desktopRoomDataPort;
  return {
    getRoom: (roomId: string) => readRoom(accountId, roomId),
    listMembers: (roomId: string) => readMembers(accountId, roomId),
    fetchMembers,
    listMessages: (roomId: string, page: RoomMessageQuery) => readMessages(accountId, roomId, page),
    sendMessage,
    updateReadState,
  };
}

export type DesktopRoomConversationPort = ReturnType<typeof bindDesktopRoomConversationPort>;
