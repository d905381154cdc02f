import type { ReadList } from '@/model/read/answers';
import * as read from '@/model/read/fields';
import {
  readJoinApplication,
  readJoinPolicy,
  readRoom,
  readRoomMember,
} from '@/model/read/readRoom';
import { readInviteLink } from '@/model/read/readRoomSettings';
import { allOf, memberOf, strictly } from '@/model/read/shape';
import type {
  Room,
  RoomInvitation,
  RoomJoinApplication,
  RoomMember,
  RoomPatch,
} from '@/model/room/room';
import { accountCalls, ignored } from '@/platform/desktopHost/accountCalls';
import { createDesktopPort, DesktopHostError } from '@/platform/desktopHost/call';
import type { RoomChanges } from '@/sync/account/clients/roomAccountClient';

class DesktopRoomManagementError extends DesktopHostError {
  override name = 'DesktopRoomManagementError';
}

const port = createDesktopPort({
  prefix: 'desktop-room-management',
  Failure: DesktopRoomManagementError,
  unavailable: 'Desktop Room management is unavailable.',
});

const call = accountCalls(
  port,
  DesktopRoomManagementError,
  'Desktop Room management response is invalid.',
);

/** Runs an operation whose answer is not needed. */
async function execute(operation: string, input: object): Promise<void> {
  await call(operation, input, ignored);
}

const { nonEmptyText, nullable, oneOf, text } = read;

const roomOf = (roomId: string): read.Reader<Room> =>
  strictly(readRoom, {
    id: oneOf(roomId),
    name: text,
    description: text,
    status: oneOf('active', 'archived', 'deleted'),
    visibility: oneOf('private', 'public_read'),
    joinPolicy: readJoinPolicy,
    lastSequence: text,
    historyFromSequence: text,
  });

const readMember = strictly(readRoomMember, {
  id: nonEmptyText,
  principalType: oneOf('human', 'agent'),
  ownerUserId: text,
  parentHumanMembershipId: nullable(text),
  displayAlias: text,
  role: oneOf('owner', 'admin', 'member'),
  joinedAt: text,
});

const readRequest = strictly(readJoinApplication, {
  applicant: strictly((applicant) => applicant, { id: text, name: text }),
  createdAt: text,
  message: nullable(text),
});

/** Accepts only an active link without an expiry. */
const readInvitation = read.record<{ invite: RoomInvitation }>({
  invite: read.needed(
    strictly(readInviteLink, {
      id: nonEmptyText,
      status: oneOf('active'),
      expiresAt: oneOf(null),
      url: nonEmptyText,
      version: read.number,
    }),
  ),
});

/** Reads a list, and how many records of the service's list the host could not read. */
const listIn =
  <Item>(name: string, reader: read.Reader<Item>): read.Reader<ReadList<Item>> =>
  (answer) => {
    const items = memberOf(name, allOf(reader))(answer);
    const dropped = memberOf('dropped', read.count)(answer);
    return items && Object.assign(items, dropped && { dropped });
  };

interface RoomDetail {
  room: Room;
  /** Null if the account is not a member. */
  membershipId: string | null;
}

/** Reads and changes a room's details, members and invitation through the host. */
export const desktopRoomManagementClient = {
  getRoom: (roomId: string): Promise<RoomDetail> =>
    call(
      'room.get',
      { roomId },
      read.record<RoomDetail>({
        room: read.needed(roomOf(roomId)),
        membershipId: read.needed(nullable(text)),
      }),
    ),

  listMembers: (roomId: string): Promise<ReadList<RoomMember>> =>
    call('room.members.list', { roomId }, listIn('memberships', readMember)),

  listPendingJoinRequests: (roomId: string): Promise<ReadList<RoomJoinApplication>> =>
    call(
      'room.joinRequests.list',
      { roomId, status: 'pending' },
      listIn('joinRequests', readRequest),
    ),

  getInviteLink: async (roomId: string): Promise<RoomInvitation> =>
    (await call('room.inviteLink.get', { roomId }, readInvitation)).invite,

  /** Returns a new link. The previous one stops working. */
  resetInviteLink: async (roomId: string): Promise<RoomInvitation> =>
    (await call('room.inviteLink.reset', { roomId }, readInvitation)).invite,

  async updateRoom(roomId: string, changes: RoomChanges): Promise<RoomPatch> {
    const readUpdate = read.record<{ room: Room }>({ room: read.needed(roomOf(roomId)) });
    return (await call('room.update', { roomId, changes }, readUpdate)).room;
  },

  removeMember: (roomId: string, membershipId: string) =>
    execute('room.member.remove', { roomId, membershipId }),

  reviewJoinRequest: (roomId: string, requestId: string, decision: 'approve' | 'reject') =>
    execute('room.joinRequest.review', { roomId, requestId, decision }),

  leaveRoom: (roomId: string) => execute('room.leave', { roomId }),
  deleteRoomRecord: (roomId: string) => call('room.record.delete', { roomId }, ignored),
  /** Dissolves the room for everybody. */
  deleteRoom: (roomId: string) => execute('room.delete', { roomId }),
};

export type DesktopRoomManagementClient = typeof desktopRoomManagementClient;
