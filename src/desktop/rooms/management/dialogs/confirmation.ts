import type { TFunction } from 'i18next';
import type { RoomManagement } from '@/desktop/rooms/management/roomManagement';
import type { RoomJoinApplication, RoomJoinPolicy, RoomMember } from '@/model/room/room';

/** A change of a room that waits for the person's yes. */
export type DesktopRoomConfirmAction =
  | { kind: 'remove'; member: RoomMember }
  | { kind: 'review'; request: RoomJoinApplication; decision: 'approve' | 'reject' }
  | { kind: 'policy'; joinPolicy: RoomJoinPolicy }
  | { kind: 'reset-invite' | 'close-invite' }
  | { kind: 'leave' | 'dissolve'; roomName: string }
  /** `active`: the person stays a member. */
  | { kind: 'delete-record'; roomName: string; active: boolean };

export interface Confirmation {
  title: string;
  body: string;
  destructive: boolean;
}

export function describeConfirmation(t: TFunction, action: DesktopRoomConfirmAction): Confirmation {
  const destructive = true;
  switch (action.kind) {
    case 'remove': {
      const { principalType, displayAlias: name } = action.member;
      const body =
        principalType === 'agent'
          ? t('spaces_agent_remove_confirm_title', { name })
          : t('spaces_member_remove_confirm_body', { name });
      return { title: t('spaces_member_remove_confirm'), body, destructive };
    }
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
    case 'reset-invite':
      return {
        title: t('spaces_invite_reset'),
        body: t('spaces_invite_reset_confirm'),
        destructive,
      };
    case 'close-invite':
      return {
        title: t('spaces_invitation_close'),
        body: t('spaces_invitation_close_confirm'),
        destructive,
      };
    case 'leave':
      return {
        title: t('spaces_leave_room_title', { name: action.roomName }),
        body: t('spaces_leave_room_confirm'),
        destructive,
      };
    case 'delete-record':
      return {
        title: t('spaces_remove_archived_room_title', { name: action.roomName }),
        body: t(
          action.active
            ? 'spaces_delete_active_record_confirm'
            : 'spaces_remove_archived_room_confirm',
        ),
        destructive,
      };
    case 'dissolve':
      return {
        title: t('spaces_dissolve_room_title', { name: action.roomName }),
        body: t('spaces_dissolve_room_confirm'),
        destructive,
      };
  }
}

/** Gives whether the host has done it. */
function carryOut(room: RoomManagement, action: DesktopRoomConfirmAction): Promise<boolean> {
  switch (action.kind) {
    case 'remove':
      return room.removeMember(action.member.id);
    case 'review':
      return room.review(action.request.id, action.decision);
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
 * What the person's yes has come to. "moot": it can no longer be done, and nothing has failed, as with
 * a member who has left meanwhile. "open": it may be tried again.
 */
export async function settle(
  room: RoomManagement,
  action: DesktopRoomConfirmAction,
): Promise<'done' | 'moot' | 'open'> {
  if (await carryOut(room, action)) return 'done';
  const { busy, failure } = room.getState();
  return busy || (failure && failure !== 'load') ? 'open' : 'moot';
}

/** After these there is nothing more to show of the room. */
export const endsPresence = ({ kind }: DesktopRoomConfirmAction): boolean =>
  kind === 'leave' || kind === 'delete-record' || kind === 'dissolve';
