import { isDenied, isRefusal } from '@/model/failure/apiErrorStatus';
import type { ReadList } from '@/model/read/answers';
import type { Room, RoomNotificationPreferences } from '@/model/room/room';
import { hasLeftRoom } from '@/model/room/roomMembership';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import type { RoomChanges, roomAccountClient } from '@/sync/account/clients/roomAccountClient';

/** The phone's client of the service or the desktop's of its host: so much of it as a change needs. */
type Client<Call extends keyof typeof roomAccountClient> = Pick<typeof roomAccountClient, Call>;

/**
 * Makes a change of a room and gives its answer. Where only the answer may have been lost, `isMade`
 * looks at the room, and what was done counts as done, without one.
 */
async function makeChange<Answer>(
  request: () => Promise<Answer>,
  isMade: () => Promise<boolean>,
): Promise<Answer | undefined> {
  const isCurrent = whileSameAccount();
  try {
    return await request();
  } catch (error) {
    const mayBeMade = !isDenied(error) && isCurrent();
    if (mayBeMade && (await isMade().catch(() => false))) return undefined;
    throw error;
  }
}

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

function holdsChanges(room: Room | null, changes: object): boolean {
  const settings = { ...room, ...room?.limits } as Record<string, unknown>;
  return Object.entries(changes).every(([name, value]) => settings[name] === value);
}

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
  client: Client<'reviewJoinRequest' | 'listPendingJoinRequests'>,
  roomId: string,
  requestId: string,
  decision: 'approve' | 'reject',
) =>
  makeChange(
    () => client.reviewJoinRequest(roomId, requestId, decision),
    async () => lacks(await client.listPendingJoinRequests(roomId), requestId),
  );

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
