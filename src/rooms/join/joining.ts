import { isDenied, isRefusal } from '@/model/failure/apiErrorStatus';
import type { InvitedRoom, RoomInvitationExchange } from '@/model/room/roomInvitation';
import type { RoomInvitationClient } from '@/sync/account/clients/roomInvitationClient';

export const JOIN_NOTE_MAX_LENGTH = 500;

/** Whether the person can join now. A room that requires approval also requires a note. */
export const mayJoin = ({ joinPolicy }: InvitedRoom, note: string): boolean =>
  joinPolicy === 'open' || (joinPolicy === 'approval' && !!note.trim());

/** The state of an invitation. */
export type JoiningStep =
  | { step: 'joined'; roomId: string }
  /** `joinRequestId` is only set right after the request was made. */
  | { step: 'pending'; roomId: string; joinRequestId?: string }
  | { step: 'form'; room: InvitedRoom }
  /** The invitation cannot be used. */
  | { step: 'unavailable' };

/**
 * Turns an invitation into a membership, or into a request to join. A call rejects if its request
 * fails. If `isDenied` is true for the error, the invitation can no longer be used. After any other
 * error, the person can try again.
 */
export function createJoining(
  invitation: { roomId: string; token: string },
  client: Pick<RoomInvitationClient, 'exchange' | 'join'>,
) {
  /**
   * The service exchanges the invitation for a handle, which is valid for one join. If `joinHandle`
   * is empty, the next join first gets a new one.
   */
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

    /** If the join policy of `room` has changed, resolves to the new form instead of joining. */
    async join(room: InvitedRoom, note: string, isWanted: () => boolean): Promise<JoiningStep> {
      const isAsShown = (now: JoiningStep) =>
        now.step === 'form' && now.room.joinPolicy === room.joinPolicy;

      if (!joinHandle) {
        // An earlier join whose answer was lost may have succeeded.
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
        // Perhaps the service refused only the handle, because it is too old or an earlier attempt
        // has used it. So check whether the invitation itself is still valid.
        const now = await exchange();
        if (!isAsShown(now)) return now;
        // The invitation is still valid, unless the service forbids this person to join. The new
        // error doesn't count as denied, so the person can try again.
        if (isRefusal(error, 'FORBIDDEN')) throw error;
        throw new Error('The join was refused, and the invitation is good.');
      }
    },
  };
}
