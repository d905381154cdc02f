import * as read from '@/model/read/fields';
import { withDeadline } from '@/service/http/requestDeadline';
import { publicAddress } from '@/service/http/serverAddress';
import { officialRoomConfig } from '@/service/settings';
import type { RoomInvitationClient } from '@/sync/account/clients/roomInvitationClient';

/** The _official room_ is the support room, in which people can ask the makers of the app for help. */
export interface OfficialRoomTarget {
  roomId: string;
  inviteToken: string;
}

/**
 * "invite": the person can't join with one press, for example because new members need an approval. The page
 * of the invitation opens and says what to do.
 */
export type OfficialRoomOutcome = 'joined' | 'pending_approval' | 'invite';

const LOOKUP_TIMEOUT_MS = 3000;

const readTarget = read.record<OfficialRoomTarget & { name: string }>({
  roomId: read.id,
  inviteToken: read.id,
  name: read.needed(read.nonEmptyText),
});

/**
 * Asks the service for the support room. If this fails, returns the room in the app's configuration, whose
 * ids may be empty. Never fails.
 */
export async function resolveOfficialRoomTarget(): Promise<OfficialRoomTarget> {
  const found = await withDeadline(LOOKUP_TIMEOUT_MS, null, async (signal) => {
    const url = publicAddress('/api/public/official-room');
    const response = await fetch(url, { headers: { Accept: 'application/json' }, signal });
    return response.ok ? readTarget(await response.json()) : undefined;
  }).catch(() => undefined);
  return found ?? officialRoomConfig;
}

export async function joinOfficialRoom(
  client: RoomInvitationClient,
  roomId: string,
  token: string,
): Promise<OfficialRoomOutcome> {
  const { entryState, joinHandle, invite, ...found } = await client.exchange({ roomId, token });
  if (found.roomId && found.roomId !== roomId) throw new Error('invalid_room');
  if (entryState !== 'can_join') return entryState;
  if (!joinHandle || invite?.room.id !== roomId) throw new Error('invalid_invite');
  if (invite.room.joinPolicy !== 'open') return 'invite';
  const joined = await client.join({ joinHandle });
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
