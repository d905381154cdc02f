import { isRefusal } from '@/model/failure/apiErrorStatus';
import type { ReadList } from '@/model/read/answers';
import type {
  Room,
  RoomInvitation,
  RoomJoinApplication,
  RoomNotificationPreferences,
} from '@/model/room/room';
import { hasLeftRoom } from '@/model/room/roomMembership';
import { hasValues, makeChange, makeOrFind } from '@/service/makeChange';
import type { RoomChanges, roomAccountClient } from '@/sync/account/clients/roomAccountClient';

/** The phone's client of the service or the desktop's of its host: so much of it as a change needs. */
type Client<Call extends keyof typeof roomAccountClient> = Pick<typeof roomAccountClient, Call>;

/** What a person is told of a change that has failed. */
export type ChangeFailure = 'failure_forbidden' | 'spaces_manage_action_failed';

export const changeFailure = (error: unknown): ChangeFailure =>
  isRefusal(error, 'FORBIDDEN') ? 'failure_forbidden' : 'spaces_manage_action_failed';

/** The person may no longer see the room, or there is none. */
export const isRoomUnavailable = (error: unknown): boolean =>
  isRefusal(error, 'FORBIDDEN') || isRefusal(error, 'NOT_FOUND');

/** Null for a room that is unavailable. */
async function readRoom(client: Client<'getRoom'>, roomId: string): Promise<Room | null> {
  try {
    return (await client.getRoom(roomId)).room;
  } catch (error) {
    if (isRoomUnavailable(error)) return null;
    throw error;
  }
}

/** What could not be read of a list may be the very record. */
const lacks = (list: ReadList<{ id: string }>, id: string): boolean =>
  !list.dropped && !list.some((item) => item.id === id);

const holdsChanges = (room: Room | null, changes: object): boolean =>
  hasValues({ ...room, ...room?.limits }, changes);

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

/** Gives the new link. The one on show is dead as soon as the room has another. */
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

/** Ends it for everybody. */
export const dissolveRoom = (client: Client<'deleteRoom' | 'getRoom'>, roomId: string) =>
  makeChange(
    () => client.deleteRoom(roomId),
    async () => (await readRoom(client, roomId))?.status !== 'active',
  );
