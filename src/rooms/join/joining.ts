import { isDenied, isRefusal } from '@/model/failure/apiErrorStatus';
import type { InvitedRoom, RoomInvitationExchange } from '@/model/room/roomInvitation';
import type { RoomInvitationClient } from '@/sync/account/clients/roomInvitationClient';

export const JOIN_NOTE_MAX_LENGTH = 500;

/** A room that asks for approval wants a note with the request. */
export const mayJoin = ({ joinPolicy }: InvitedRoom, note: string): boolean =>
  joinPolicy === 'open' || (joinPolicy === 'approval' && !!note.trim());

/** How far an invitation has brought the person. */
export type JoiningStep =
  | { step: 'joined'; roomId: string }
  /** `joinRequestId` is known only to the one who has just asked. */
  | { step: 'pending'; roomId: string; joinRequestId?: string }
  | { step: 'form'; room: InvitedRoom }
  /** The answer leads nowhere. */
  | { step: 'unavailable' };

/**
 * Turns an invitation into a membership, or into a request for one. Each call fails as its request
 * does; when the service denies one, the invitation itself is no longer good.
 */
export function createJoining(
  invitation: { roomId: string; token: string },
  client: Pick<RoomInvitationClient, 'exchange' | 'join'>,
) {
  /** A handle serves for one join. Without one, the next join asks for another. */
  let joinHandle = '';

  function stepAfter(answer: RoomInvitationExchange): JoiningStep {
    const { entryState, roomId, invite } = answer;
    if (entryState !== 'can_join') {
      const step = entryState === 'joined' ? 'joined' : 'pending';
      return { step, roomId: roomId ?? invite?.room.id ?? invitation.roomId };
    }
    if (!invite || !answer.joinHandle) return { step: 'unavailable' };
    joinHandle = answer.joinHandle;
    return { step: 'form', room: invite.room };
  }

  const exchange = async () => stepAfter(await client.exchange(invitation));

  return {
    exchange,

    /** `room` and `note` are what the person saw and wrote. A room that differs now is shown anew. */
    async join(room: InvitedRoom, note: string, isWanted: () => boolean): Promise<JoiningStep> {
      const isAsShown = (now: JoiningStep) =>
        now.step === 'form' && now.room.joinPolicy === room.joinPolicy;

      if (!joinHandle) {
        // The join whose answer was lost may have been granted.
        const now = await exchange();
        if (!isWanted() || !isAsShown(now)) return now;
      }
      const application = room.joinPolicy === 'approval' && { message: note.trim() };
      const request = { joinHandle, ...application };
      joinHandle = '';
      try {
        const { outcome, ...joined } = await client.join(request);
        return { step: outcome === 'joined' ? 'joined' : 'pending', ...joined };
      } catch (error) {
        if (!isWanted() || !isDenied(error)) throw error;
        // Perhaps only the handle is refused: too old by now, or used by a repeat of this request.
        const now = await exchange();
        if (!isAsShown(now)) return now;
        if (isRefusal(error, 'FORBIDDEN')) throw error;
        throw new Error('The join was refused, and the invitation is good.');
      }
    },
  };
}
