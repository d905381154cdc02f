import * as read from '@/model/read/fields';
import { withDeadline } from '@/service/http/requestDeadline';
import { publicAddress } from '@/service/http/serverAddress';
import { officialRoomConfig } from '@/service/settings';
import type { RoomInvitationClient } from '@/sync/account/clients/roomInvitationClient';

export interface OfficialRoomTarget {
  roomId: string;
  inviteToken: string;
}

/** "invite" means that nobody can join the room directly. Its invitation page says how to go on. */
export type OfficialRoomOutcome = 'joined' | 'pending_approval' | 'invite';

const LOOKUP_TIMEOUT_MS = 3000;

const readTarget = read.record<OfficialRoomTarget & { name: string }>({
  roomId: read.id,
  inviteToken: read.id,
  name: read.needed(read.nonEmptyText),
});

/**
 * The support room that the service names, or else the one in the app's configuration, which may be empty.
 * Never fails.
 */
export async function resolveOfficialRoomTarget(): Promise<OfficialRoomTarget> {
  const named = await withDeadline(LOOKUP_TIMEOUT_MS, null, async (signal) => {
    const url = publicAddress('/api/public/official-room');
    const response = await fetch(url, { headers: { Accept: 'application/json' }, signal });
    return response.ok ? readTarget(await response.json()) : undefined;
  }).catch(() => undefined);
  return named ?? officialRoomConfig;
}

export async function joinOfficialRoom(
  client: RoomInvitationClient,
  roomId: string,
  token: string,
): Promise<OfficialRoomOutcome> {
  const { entryState, joinHandle, invite, ...named } = await client.exchange({ roomId, token });
  if (named.roomId && named.roomId !== roomId) throw new Error('invalid_room');
  if (entryState !== 'can_join') return entryState;
  if (!joinHandle || invite?.room.id !== roomId) throw new Error('invalid_invite');
  if (invite.room.joinPolicy !== 'open') return 'invite';
  const joined = await client.join({ joinHandle }).catch(async (error) => {
    // Only the answer may have been lost. The service then says that the person is already in the room.
    const now = await client.exchange({ roomId, token });
    if (now.entryState === 'can_join') throw error;
    return { roomId, outcome: now.entryState };
  });
  if (joined.roomId !== roomId) throw new Error('invalid_room');
  return joined.outcome;
}

export async function joinCurrentOfficialRoom(
  client: RoomInvitationClient,
): Promise<OfficialRoomTarget & { outcome: OfficialRoomOutcome }> {
  const { roomId, inviteToken } = await resolveOfficialRoomTarget();
  if (!roomId || !inviteToken) throw new Error('No official room is known');
  return { roomId, inviteToken, outcome: await joinOfficialRoom(client, roomId, inviteToken) };
}
