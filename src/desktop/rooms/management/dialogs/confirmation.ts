import type { TFunction } from 'i18next';
import type { RoomManagement } from '@/desktop/rooms/management/roomManagement';
import type { RoomJoinApplication, RoomJoinPolicy, RoomMember } from '@/model/room/room';
import { describeRoomConfirmation, type RoomConfirmation } from '@/rooms/roomConfirmations';

/** A change of a room that needs the person's confirmation. On the phone, the last two need none. */
export type DesktopRoomConfirmAction =
  | Exclude<RoomConfirmation, { kind: 'remove' }>
  | { kind: 'remove'; member: RoomMember }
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
      const { title, desktopTitle = title, message = title } = describeRoomConfirmation(t, action);
      return { title: desktopTitle, body: message, destructive: true };
    }
  }
}

/** Returns whether the change was made. */
function carryOut(room: RoomManagement, action: DesktopRoomConfirmAction): Promise<boolean> {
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
 * Makes the confirmed change. "moot": the change is not possible any more, but nothing has failed, as with
 * a member who has left meanwhile. "open": the person can try again.
 */
export async function settle(
  room: RoomManagement,
  action: DesktopRoomConfirmAction,
): Promise<'done' | 'moot' | 'open'> {
  room.clearFailure();
  if (await carryOut(room, action)) return 'done';
  const { busy, failure } = room.getState();
  return busy || (failure && failure !== 'load') ? 'open' : 'moot';
}

/** After these changes there is nothing more to show of the room. */
export const endsPresence = ({ kind }: DesktopRoomConfirmAction): boolean =>
  kind === 'leave' || kind === 'delete-record' || kind === 'dissolve';
