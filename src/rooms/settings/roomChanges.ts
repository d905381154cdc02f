import { isRefusal } from '@/model/failure/apiErrorStatus';
import type { ReadList } from '@/model/read/answers';
import type {
  Room,
  RoomInvitation,
  RoomJoinApplication,
  RoomNotificationPreferences,
} from '@/model/room/room';
import { hasLeftRoom } from '@/model/room/roomMembership';
import { hasValues } from '@/model/value/hasValues';
import { makeChange, makeOrFind } from '@/service/makeChange';
import type { RoomChanges, roomAccountClient } from '@/sync/account/clients/roomAccountClient';

/** The calls that a change needs, from the phone's client or from the desktop's. */
type Client<Call extends keyof typeof roomAccountClient> = Pick<typeof roomAccountClient, Call>;

/** The text shown for a failed change. */
export type ChangeFailure = 'failure_forbidden' | 'spaces_manage_action_failed';

export const changeFailure = (error: unknown): ChangeFailure =>
  isRefusal(error, 'FORBIDDEN') ? 'failure_forbidden' : 'spaces_manage_action_failed';

/** Whether the error means that the person may not see the room, or that it does not exist. */
export const isRoomUnavailable = (error: unknown): boolean =>
  isRefusal(error, 'FORBIDDEN') || isRefusal(error, 'NOT_FOUND');

/** Null if the room is unavailable. */
async function readRoom(client: Client<'getRoom'>, roomId: string): Promise<Room | null> {
  try {
    return (await client.getRoom(roomId)).room;
  } catch (error) {
    if (isRoomUnavailable(error)) return null;
    throw error;
  }
}

/**
 * Whether a list lacks a record. False if the list has records that could not be parsed: the record
 * may be among them.
 */
const lacks = (list: ReadList<{ id: string }>, id: string): boolean =>
  !list.dropped && !list.some((item) => item.id === id);

const holdsChanges = (room: Room | null, changes: object): boolean =>
  hasValues({ ...room, ...room?.limits }, changes);

// If a request fails, perhaps only its answer was lost. `makeChange` then calls its second
// function, which asks the service whether the change was made.
export const updateRoom = (
  client: Client<'updateRoom' | 'getRoom'>,
  roomId: string,
  changes: RoomChanges,
) =>
  makeChange(
    () => client.updateRoom(roomId, changes),
    async () => holdsChanges(await readRoom(client, roomId), changes),
  );

export const muteRoom = (
  client: Client<'updateNotificationPreferences' | 'getRoom'>,
  roomId: string,
  muted: Partial<RoomNotificationPreferences>,
) =>
  makeChange(
    () => client.updateNotificationPreferences(roomId, muted),
    async () => holdsChanges(await readRoom(client, roomId), muted),
  );

export const removeRoomMember = (
  client: Client<'removeMember' | 'listMembers'>,
  roomId: string,
  membershipId: string,
) =>
  makeChange(
    () => client.removeMember(roomId, membershipId),
    async () => lacks(await client.listMembers(roomId), membershipId),
  );

export const reviewJoinRequest = (
  client: Client<'reviewJoinRequest' | 'listPendingJoinRequests' | 'listMembers'>,
  roomId: string,
  { id, applicant }: RoomJoinApplication,
  decision: 'approve' | 'reject',
) =>
  makeChange(
    () => client.reviewJoinRequest(roomId, id, decision),
    async () => {
      const members = await client.listMembers(roomId);
      const isMember = members.some(
        ({ principalType, ownerUserId }) =>
          principalType === 'human' && ownerUserId === applicant.id,
      );
      if (decision === 'approve') return isMember;
      if (isMember || members.dropped) return false;
      return lacks(await client.listPendingJoinRequests(roomId), id);
    },
  );

/** Resets the invitation link. Resolves to the new link; the `shown` one is no longer valid. */
export function resetInvitation(
  client: Client<'resetInviteLink' | 'getInviteLink'>,
  roomId: string,
  shown: RoomInvitation | null,
): Promise<RoomInvitation> {
  return makeOrFind(
    () => client.resetInviteLink(roomId),
    async () => {
      const current = await client.getInviteLink(roomId);
      return shown && current.url !== shown.url ? current : null;
    },
  );
}

export const leaveRoom = (client: Client<'leaveRoom' | 'getRoom'>, roomId: string) =>
  makeChange(
    () => client.leaveRoom(roomId),
    async () => {
      const room = await readRoom(client, roomId);
      return !room || hasLeftRoom(room);
    },
  );

/** Ends the room for all members. */
export const dissolveRoom = (client: Client<'deleteRoom' | 'getRoom'>, roomId: string) =>
  makeChange(
    () => client.deleteRoom(roomId),
    async () => (await readRoom(client, roomId))?.status !== 'active',
  );
