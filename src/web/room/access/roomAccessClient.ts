import { readMember } from '@/model/read/answers';
import * as read from '@/model/read/fields';
import { ApiError } from '@/service/http/apiError';
import { api } from '@/service/http/httpClient';
import { repeatPublicly } from '@/service/http/repeatPublicly';
import { changeRoomAsGuest } from '@/service/scopedRoomApi';

/** The room to which this browser is invited. */
export interface RoomInviteBootstrap {
  id: string;
  name: string;
  description: string;
}

export interface ScopedRoomJoinResult {
  /** "pending_approval", or another value if the browser has got access. */
  outcome: string;
  scopedPath: string;
}

const readInvitedRoom = read.record<RoomInviteBootstrap>({
  id: read.id,
  name: read.textOrEmpty,
  description: read.textOrEmpty,
});

const readJoinResult = read.record<ScopedRoomJoinResult>({
  outcome: read.needed(read.text),
  scopedPath: read.textOrEmpty,
});

const readTicket = read.recordOrEmpty<{ roomName: string }>({ roomName: read.textOrEmpty });

export type RoomAccessClient = typeof roomAccessClient;

/** The service recognises the invitation and the applicant by the browser's cookies. */
export const roomAccessClient = {
  async invitation(): Promise<RoomInviteBootstrap> {
    const answer = await api('/room-invites/bootstrap', { credentials: 'include' });
    return readMember(answer, 'room', readInvitedRoom);
  },

  /**
   * Whoever applies again gets the state of their first application. `isApplicant`: whether the browser's cookies still
   * belong to the person who applies.
   */
  apply: (
    roomId: string,
    message: string,
    isApplicant: () => boolean,
  ): Promise<ScopedRoomJoinResult> =>
    repeatPublicly(async (send) => {
      if (!isApplicant()) throw new ApiError(401, 'Another guest has signed in');
      const cookies = { credentials: 'include' } as const;
      const application = { roomId, message };
      const answer = await send('POST /room-invites/scoped/join', {}, application, cookies);
      return readMember({ answer }, 'answer', readJoinResult);
    }),

  /**
   * Gets the room's name without an invitation: the service's ticket for signing in by QR code
   * contains the name.
   */
  async roomName(roomId: string): Promise<string> {
    const ticket = await changeRoomAsGuest(roomId)(
      (send) => send('POST /room-browser/:roomId/qr/create', { roomId }),
      'repeatable',
    );
    return readTicket(ticket).roomName;
  },
};
