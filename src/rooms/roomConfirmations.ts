import type { TFunction } from 'i18next';
import { describeOpenWork, type OpenWork } from '@/chat/ending/conversationEnd';
import { i18n } from '@/i18n/setup';
import type { Room, RoomMember } from '@/model/room/room';
import { confirm } from '@/platform/dialogs';
import { isRoomReadOnly } from './roomPermissions';

/**
 * A change that the person has to confirm in a dialog, because it affects others or cannot be
 * undone.
 */
export type RoomConfirmation =
  | {
      kind: 'remove';
      member: Pick<RoomMember, 'principalType' | 'displayAlias'>;
      openWork?: OpenWork;
    }
  | { kind: 'reset-invite' | 'close-invite' }
  | { kind: 'leave' | 'dissolve'; roomName: string }
  /** `active`: whether the person is still a member. */
  | { kind: 'delete-record'; roomName: string; active: boolean };

interface RoomConfirmationTexts {
  /** Names the change. Also the text of the phone's button. */
  label: string;
  title: string;
  /** Only set if the desktop's title differs. */
  desktopTitle?: string;
  /** Not set if the title is enough. */
  message?: string;
}

/** The texts of the dialog, for every surface. */
export function describeRoomConfirmation(
  t: TFunction,
  change: RoomConfirmation,
): RoomConfirmationTexts {
  switch (change.kind) {
    case 'remove': {
      const { principalType, displayAlias: name } = change.member;
      const label = t('spaces_member_remove_action');
      const title = t('spaces_member_remove_confirm');
      if (principalType === 'agent') {
        const agentTitle = t('spaces_agent_remove_confirm_title', { name });
        const { openWork } = change;
        const message = openWork && describeOpenWork(t, openWork);
        return { label, title: agentTitle, desktopTitle: title, message };
      }
      return { label, title, message: t('spaces_member_remove_confirm_body', { name }) };
    }
    case 'reset-invite': {
      const label = t('spaces_invite_reset');
      return { label, title: label, message: t('spaces_invite_reset_confirm') };
    }
    case 'close-invite': {
      const label = t('spaces_invitation_close');
      return { label, title: label, message: t('spaces_invitation_close_confirm') };
    }
    case 'leave': {
      const label = t('spaces_leave_room');
      const desktopTitle = t('spaces_leave_room_title', { name: change.roomName });
      return { label, title: label, desktopTitle, message: t('spaces_leave_room_confirm') };
    }
    case 'dissolve': {
      const label = t('spaces_dissolve_room');
      const desktopTitle = t('spaces_dissolve_room_title', { name: change.roomName });
      return { label, title: label, desktopTitle, message: t('spaces_dissolve_room_confirm') };
    }
    case 'delete-record':
      return {
        label: t('spaces_remove_archived_room'),
        title: t('spaces_remove_archived_room_title', { name: change.roomName }),
        message: t(
          change.active
            ? 'spaces_delete_active_record_confirm'
            : 'spaces_remove_archived_room_confirm',
        ),
      };
  }
}

export const recordDeletionOf = (room: Pick<Room, 'name' | 'status' | 'membershipStatus'>) =>
  ({ kind: 'delete-record', roomName: room.name, active: !isRoomReadOnly(room) }) as const;

/** Opens the phone's dialog. Resolves to whether the person confirms the change. */
export function confirmRoomChange(change: RoomConfirmation): Promise<boolean> {
  const { label, title, message } = describeRoomConfirmation(i18n.t, change);
  const buttons = { confirmLabel: label, cancelLabel: i18n.t('cancel'), destructive: true };
  return confirm({ title, message, ...buttons });
}
