import type { TFunction } from 'i18next';
import type { RoomManagement } from '@/desktop/rooms/management/roomManagement';
import type { RoomJoinApplication, RoomJoinPolicy, RoomMember } from '@/model/room/room';
import { describeRoomConfirmation, type RoomConfirmation } from '@/rooms/roomConfirmations';

/**
 * A change of a room that the person has to confirm. On the phone, "review" and "policy" need no
 * confirmation.
 */
export type DesktopRoomConfirmAction =
  | Exclude<RoomConfirmation, { kind: 'remove' }>
  | (Extract<RoomConfirmation, { kind: 'remove' }> & { member: RoomMember })
  | { kind: 'review'; request: RoomJoinApplication; decision: 'approve' | 'reject' }
  | { kind: 'policy'; joinPolicy: RoomJoinPolicy };

export interface Confirmation {
  title: string;
  body: string;
  destructive: boolean;
}

export function describeConfirmation(t: TFunction, action: DesktopRoomConfirmAction): Confirmation {
  switch (action.kind) {
    case 'review': {
      const decision = t(`spaces_request_${action.decision}`);
      const { name } = action.request.applicant;
      const body = t('desktop_room_review_confirm', { name, decision });
      return { title: decision, body, destructive: action.decision === 'reject' };
    }
    case 'policy':
      return {
        title: t('spaces_join_policy_title'),
        body: t(`spaces_join_policy_${action.joinPolicy}_help`),
        destructive: false,
      };
    default: {
      const texts = describeRoomConfirmation(t, action);
      const { title, message } = texts.onDesktop ?? texts;
      return { title, body: message, destructive: true };
    }
  }
}

/** Returns whether the change was made. */
function applyChange(room: RoomManagement, action: DesktopRoomConfirmAction): Promise<boolean> {
  switch (action.kind) {
    case 'remove':
      return room.removeMember(action.member.id);
    case 'review':
      return room.review(action.request, action.decision);
    case 'policy':
      return room.setJoinPolicy(action.joinPolicy);
    case 'reset-invite':
      return room.resetInvite();
    case 'close-invite':
      return room.setJoinPolicy('closed');
    case 'leave':
      return room.leave();
    case 'delete-record':
      return room.deleteRecord();
    case 'dissolve':
      return room.dissolve();
  }
}

/**
 * Makes the confirmed change. Returns "obsolete" if there is nothing left to change, as when a
 * member has already left, and "retry" if the person can try again.
 */
export async function applyConfirmed(
  room: RoomManagement,
  action: DesktopRoomConfirmAction,
): Promise<'done' | 'obsolete' | 'retry'> {
  room.clearFailure();
  if (await applyChange(room, action)) return 'done';
  const { busy, failure } = room.getState();
  return busy || (failure && failure !== 'load') ? 'retry' : 'obsolete';
}

/** Whether the person is no longer in the room after this change, so that the room's pages close. */
export const leavesRoom = ({ kind }: DesktopRoomConfirmAction): boolean =>
  kind === 'leave' || kind === 'delete-record' || kind === 'dissolve';
