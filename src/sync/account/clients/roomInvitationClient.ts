import { readMember } from '@/model/read/answers';
import {
  readRoomInvitationExchange,
  readRoomInvitationJoinResult,
} from '@/model/read/readRoomInvitation';
import type { RoomInvitationExchange, RoomInvitationJoinResult } from '@/model/room/roomInvitation';
import { changeAccount } from '@/service/http/httpClient';

export type RoomInvitationClient = typeof roomInvitationClient;

interface Invitation {
  roomId: string;
  token: string;
}

/** The invitation for which each handle was issued. */
const invitations = new Map<string, Invitation>();

const exchange = (invitation: Invitation): Promise<RoomInvitationExchange> =>
  changeAccount(async (send) => {
    const answer = await send('POST /room-invites/native/exchange', {}, invitation);
    return readMember({ answer }, 'answer', readRoomInvitationExchange);
  }, 'repeatable');

/**
 * Joins a room by its invitation link: `exchange` turns the link's token into the handle that `join` needs.
 */
export const roomInvitationClient = {
  async exchange(invitation: Invitation): Promise<RoomInvitationExchange> {
    const exchanged = await exchange(invitation);
    if (exchanged.joinHandle) invitations.set(exchanged.joinHandle, invitation);
    return exchanged;
  },

  /** If the room requires approval, `message` is the person's application. */
  join: (request: { joinHandle: string; message?: string }): Promise<RoomInvitationJoinResult> =>
    changeAccount(
      async (send) => {
        const answer = await send('POST /room-invites/native/join', {}, request);
        return readMember({ answer }, 'answer', readRoomInvitationJoinResult);
      },
      {
        /** For a person who has joined or applied, the service answers an exchange with this state. */
        async find() {
          const invitation = invitations.get(request.joinHandle);
          if (!invitation) return null;
          const { entryState, roomId = invitation.roomId } = await exchange(invitation);
          return entryState === 'can_join' ? null : { outcome: entryState, roomId };
        },
      },
    ),
};
