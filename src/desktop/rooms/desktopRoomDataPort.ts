import { isRecord } from '@/model/isRecord';
import * as read from '@/model/read/fields';
import {
  readJoinRequest,
  readRoom as readRoomDetail,
  readRoomMember,
  readRoomMessage,
  readRoomSummary,
} from '@/model/read/readRoom';
import { readNotificationPreferences } from '@/model/read/readRoomSettings';
import type {
  Room,
  RoomMember,
  RoomMessage,
  RoomMessageDraft,
  RoomNotificationPreferences,
  RoomSequence,
} from '@/model/room';
import { maxRoomSequence } from '@/model/roomSequence';
import { createDesktopPort, DesktopHostError } from '@/platform/desktopHost/call';
import { findOwnMembership } from '@/rooms/roomStanding';
import type { RoomListSnapshot } from '@/storage/roomListSnapshot';
import type { RoomMessageQuery } from '@/sync/account/roomAccountClient';

/** The host's own failures pass through with its code. */
export class DesktopRoomDataError extends DesktopHostError {
  override name = 'DesktopRoomDataError';
}

const LOSSES = ['FORBIDDEN', 'AUTH_REQUIRED', 'NOT_FOUND'] as const;

/** Why a room can no longer be read; undefined for a failure that says nothing of the room itself. */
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

/** What a record must hold; its reader fills in the rest. */
type Needs = Record<string, read.Reader<unknown>>;

const decimal = read.matching(/^\d+$/);

const SUMMARY: Needs = {
  id: read.nonEmptyText,
  name: read.text,
  avatarMembers: (value) => value === undefined || Array.isArray(value) || undefined,
};
const DETAIL: Needs = {
  id: read.nonEmptyText,
  name: read.text,
  status: read.text,
  lastSequence: decimal,
};
const MEMBER: Needs = {
  id: read.nonEmptyText,
  displayAlias: read.text,
  principalType: read.text,
};
const REQUEST: Needs = {
  id: read.nonEmptyText,
  roomId: read.nonEmptyText,
  roomName: read.text,
  status: read.oneOf('pending'),
  createdAt: read.text,
};

function readable<Value>(value: Value | undefined): Value {
  if (value === undefined) throw badOutput();
  return value;
}

const recordIn = (value: unknown) => readable(isRecord(value) ? value : undefined);

function take<Value>(value: unknown, reader: read.Reader<Value>, needs: Needs = {}): Value {
  const held = recordIn(value);
  for (const [name, need] of Object.entries(needs)) readable(need(held[name]));
  return readable(reader(held));
}

/** One bad record voids the list: nobody could tell it from one that has gone. */
function takeList<Item>(value: unknown, takeItem: (item: unknown) => Item): Item[] {
  if (!Array.isArray(value)) throw badOutput();
  return value.map(takeItem);
}

const takeMessage = (value: unknown, roomId: string): RoomMessage =>
  take(value, readRoomMessage, { roomId: read.oneOf(roomId) });

export interface DesktopRoom {
  room: Room;
  /** Without it the user is no member. */
  membershipId: string | null;
}

export interface DesktopRoomPage {
  /** In ascending sequence. */
  messages: RoomMessage[];
  hasMore: boolean;
}

async function readMembers(accountId: string, roomId: string): Promise<RoomMember[]> {
  checkId('accountId', accountId);
  checkId('roomId', roomId);
  return takeList(await projection.data('getRoomMembers', [accountId, roomId]), (row) => {
    const { roomId: room, payload } = recordIn(row);
    if (room !== roomId) throw badOutput();
    return take(payload, readRoomMember, MEMBER);
  });
}

async function readRoom(accountId: string, roomId: string): Promise<DesktopRoom> {
  checkId('accountId', accountId);
  checkId('roomId', roomId);
  const items = takeList(await projection.data('getRoomSummaries', [accountId]), (item) => {
    take(item, readRoomSummary, SUMMARY);
    return recordIn(item);
  });
  const item = items.find(({ id }) => id === roomId);
  if (!item) throw new DesktopRoomDataError('NOT_FOUND', 'Room is not in the Desktop projection.');
  const { lastSequence } = take(item, readRoomSummary, { lastSequence: decimal });
  const detail = take(item.roomDetail ?? item, readRoomDetail, {
    ...DETAIL,
    id: read.oneOf(roomId),
  });
  const membershipId = readable(read.nullable(read.text)(item.membershipId ?? null));
  return {
    room: { ...detail, lastSequence: maxRoomSequence(detail.lastSequence, lastSequence) },
    membershipId:
      membershipId ??
      findOwnMembership(await readMembers(accountId, roomId), accountId)?.id ??
      null,
  };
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
  const [listed, window] = await Promise.all([
    // One more than wanted tells whether there is more.
    projection.data('getRoomMessages', [accountId, roomId, { ...bounds, limit: limit + 1 }]),
    projection.data('getRoomSyncState', [accountId, roomId]),
  ]);
  const messages = takeList(listed, (message) => takeMessage(message, roomId));
  if (messages.length > limit) {
    return {
      messages: before === undefined ? messages.slice(0, limit) : messages.slice(-limit),
      hasMore: true,
    };
  }
  const hasOlder = () => window !== null && readable(read.flag(recordIn(window).hasOlder));
  return { messages, hasMore: before !== undefined && hasOlder() };
}

/** A plain copy: only JSON passes to the host. */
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

/** The account's rooms as the desktop's host holds them, and what a person does in them. */
export const desktopRoomDataPort = {
  async readList(accountId: string): Promise<RoomListSnapshot> {
    checkId('accountId', accountId);
    const [rooms, requests] = await Promise.all([
      projection.data('getRoomSummaries', [accountId]),
      projection.data('getRoomJoinRequests', [accountId]),
    ]);
    return {
      rooms: takeList(rooms, (item) => take(item, readRoomSummary, SUMMARY)),
      pendingRequests: takeList(requests, (item) => take(item, readJoinRequest, REQUEST)),
    };
  },

  readRoom,
  /** In the host's order. */
  readMembers,
  async readWorkspace(
    accountId: string,
    roomId: string,
  ): Promise<DesktopRoom & { members: RoomMember[] }> {
    const [room, members] = await Promise.all([
      readRoom(accountId, roomId),
      readMembers(accountId, roomId),
    ]);
    return { ...room, members };
  },
  readMessages,

  /** Gives the time of the pin, or null. */
  async updatePreference(roomId: string, pinned: boolean): Promise<string | null> {
    const answer = await command.account('room.preferences.update', { roomId, pinned });
    return readable(read.nullable(read.text)(recordIn(answer).pinnedAt));
  },

  async updateNotificationPreferences(
    roomId: string,
    preferences: Partial<RoomNotificationPreferences>,
  ): Promise<RoomNotificationPreferences> {
    const answer = await command.account('room.preferences.update', { roomId, ...preferences });
    return take(answer, readNotificationPreferences);
  },

  /** Dissolves the room for everybody. */
  async deleteRoom(roomId: string): Promise<void> {
    await command.account('room.delete', { roomId });
  },

  /** Takes the room off this person's list. */
  async deleteRoomRecord(roomId: string): Promise<void> {
    await command.account('room.record.delete', { roomId });
  },

  async leaveRoom(roomId: string): Promise<void> {
    await command.account('room.leave', { roomId });
  },

  async sendMessage(roomId: string, message: RoomMessageDraft): Promise<RoomMessage> {
    const answer = await command.account('room.message.send', { roomId, message: copyOf(message) });
    return takeMessage(recordIn(answer).message, roomId);
  },

  async updateReadState(roomId: string, lastReadSequence: RoomSequence): Promise<void> {
    await command.account('room.readState.update', { roomId, lastReadSequence });
  },
};

/** What one account's open conversation asks of the host. */
export function bindDesktopRoomConversationPort(accountId: string) {
  checkId('accountId', accountId);
  const { sendMessage, updateReadState } = desktopRoomDataPort;
  return {
    getRoom: (roomId: string) => readRoom(accountId, roomId),
    listMembers: (roomId: string) => readMembers(accountId, roomId),
    listMessages: (roomId: string, page: RoomMessageQuery) => readMessages(accountId, roomId, page),
    sendMessage,
    updateReadState,
  };
}

export type DesktopRoomConversationPort = ReturnType<typeof bindDesktopRoomConversationPort>;
