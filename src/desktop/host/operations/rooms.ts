import { emitHostEvent, signedInId } from '@/desktop/host/events';
import type { Operation, Operations } from '@/desktop/host/operations/operation';
import type { RoomNotificationPreferences, RoomPatch } from '@/model/room/room';
import { publishRoomSyncRequest } from '@/model/room/roomEvents';
import { incrementRoomSequence } from '@/model/room/roomSequence';
import { DesktopHostError } from '@/platform/desktopHost/call';
import { getNetworkReport } from '@/platform/network';
import { storeRecordDeletion } from '@/rooms/list/roomListChanges';
import { isRoomReadOnly } from '@/rooms/roomPermissions';
import { localRoomDetail, storeFetchedRoom } from '@/rooms/storedRoom';
import { db } from '@/storage/database/db';
import { patientRoomClient } from '@/sync/account/clients/patientRoomClient';
import {
  type RoomChanges,
  roomAccountClient as rooms,
} from '@/sync/account/clients/roomAccountClient';
import { roomInvitationClient } from '@/sync/account/clients/roomInvitationClient';

interface InRoom {
  roomId: string;
}

function account(): string {
  const id = signedInId();
  if (id) return id;
  throw new DesktopHostError('AUTH_REQUIRED', 'Nobody is signed in.');
}

const announce = (roomId: string) =>
  emitHostEvent('room-revision', { roomId, scopes: ['inventory', 'members'] });

const storedRoom = async (accountId: string, roomId: string) =>
  (await db.getRoomSummaries(accountId)).find(({ id }) => id === roomId);

/**
 * Loads a room after a change and stores it, so that windows read the changed room. A failure is
 * only logged: the service has made the change, and its event or the next sync will store the room.
 */
async function storeChanged(roomId: string, { isNew = false } = {}): Promise<void> {
  const accountId = account();
  try {
    const [detail, members] = await Promise.all([rooms.getRoom(roomId), rooms.listMembers(roomId)]);
    if (signedInId() !== accountId) return;
    await storeFetchedRoom(db, accountId, { ...detail, members }, { onlyIfStored: !isNew });
  } catch (error) {
    console.warn(`[desktop host] room ${roomId} is stored as it was`, error);
  }
  announce(roomId);
}

/** Makes a change at the service, then stores the changed room here. */
const changing =
  <Input extends InRoom>(change: (input: Input) => Promise<unknown>): Operation =>
  async (input: Input) => {
    await change(input);
    await storeChanged(input.roomId);
  };

async function create({ name }: { name: string }) {
  const room = await rooms.createRoom(name);
  await db.upsertRoomSummaries(account(), [{ latestMessage: null, avatarMembers: [], ...room }]);
  announce(room.id);
  return { room };
}

interface PreferenceChange extends InRoom, Partial<RoomNotificationPreferences> {
  pinned?: boolean;
}

async function changePreferences({ roomId, pinned, ...muted }: PreferenceChange) {
  if (pinned === undefined) return rooms.updateNotificationPreferences(roomId, muted);
  const accountId = account();
  const pinnedAt = await rooms.updatePreference(roomId, pinned);
  await db.changeRoomSummary(accountId, roomId, (room) => ({ ...room, pinnedAt }));
  announce(roomId);
  return { pinnedAt };
}

async function update({ roomId, changes }: InRoom & { changes: RoomChanges }) {
  const patch: RoomPatch = await rooms.updateRoom(roomId, changes);
  await storeChanged(roomId);
  const stored = await storedRoom(account(), roomId);
  // A room can be opened and changed before the list of rooms has stored it here. Its details then
  // come from the service.
  const room = stored ? localRoomDetail(stored) : (await rooms.getRoom(roomId)).room;
  return { room: { ...room, ...patch } };
}

async function deleteRecord({ roomId }: InRoom): Promise<void> {
  const accountId = account();
  const room = (await storedRoom(accountId, roomId)) ?? (await rooms.getRoom(roomId)).room;
  const answer = await rooms.deleteRoomRecord(roomId, room.lastSequence);
  if (signedInId() !== accountId) return;
  await storeRecordDeletion(accountId, roomId, {
    // The first two values are used only if the service's answer lacks them.
    activeMembershipRetained: !isRoomReadOnly(room),
    historyFromSequence: incrementRoomSequence(room.lastSequence),
    ...answer,
  });
  emitHostEvent('room-revision', { roomId, scopes: ['inventory', 'messages'] });
}

async function join(request: { joinHandle: string; message?: string }) {
  const result = await roomInvitationClient.join(request);
  if (result.outcome === 'joined') await storeChanged(result.roomId, { isNew: true });
  // The person's request to join is part of the list of rooms, so the list is loaded again.
  else publishRoomSyncRequest('tab-focused');
  return result;
}

const operations: Operations = {
  'room.create': create,
  'room.get': ({ roomId }: InRoom) => patientRoomClient().getRoom(roomId),
  'room.update': update,
  'room.delete': changing(({ roomId }) => rooms.deleteRoom(roomId)),
  'room.leave': changing(({ roomId }) => rooms.leaveRoom(roomId)),
  'room.record.delete': deleteRecord,
  'room.preferences.update': changePreferences,

  async 'room.members.list'({ roomId }: InRoom) {
    const memberships = await patientRoomClient().listMembers(roomId);
    return { memberships, dropped: memberships.dropped };
  },
  'room.member.remove': changing((member: InRoom & { membershipId: string }) =>
    rooms.removeMember(member.roomId, member.membershipId),
  ),

  async 'room.joinRequests.list'({ roomId }: InRoom) {
    const joinRequests = await rooms.listPendingJoinRequests(roomId);
    return { joinRequests, dropped: joinRequests.dropped };
  },
  'room.joinRequest.review': changing(
    (review: InRoom & { requestId: string; decision: 'approve' | 'reject' }) =>
      rooms.reviewJoinRequest(review.roomId, review.requestId, review.decision),
  ),
  async 'room.joinRequest.cancel'({ roomId, requestId }: InRoom & { requestId: string }) {
    await rooms.cancelJoinRequest(roomId, requestId);
    publishRoomSyncRequest('tab-focused');
  },

  'room.inviteLink.get': async ({ roomId }: InRoom) => ({
    invite: await rooms.getInviteLink(roomId),
  }),
  'room.inviteLink.reset': async ({ roomId }: InRoom) => ({
    invite: await rooms.resetInviteLink(roomId),
  }),
  'room.invitation.exchange': roomInvitationClient.exchange,
  'room.invitation.join': join,
};

/** Without a network, fails with "OFFLINE" before anything is sent. */
const whileOnline =
  (operation: Operation): Operation =>
  async (input) => {
    // The account's status is not used here, because it reports a lost connection only after a while.
    if ((await getNetworkReport()).isConnected !== false) return operation(input);
    throw new DesktopHostError('OFFLINE', 'The service cannot be reached.', true);
  };

export const roomOperations: Operations = Object.fromEntries(
  Object.entries(operations).map(([name, operation]) => [name, whileOnline(operation)]),
);
