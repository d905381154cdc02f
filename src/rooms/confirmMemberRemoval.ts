import { i18n } from '@/i18n/setup';
import type { RoomMember } from '@/model/room/room';
import { alert, confirm } from '@/platform/dialogs';

/** Asks whether a member is to leave the room. A person's agents would go too, and it says so. */
export function confirmMemberRemoval({
  principalType,
  displayAlias: name,
}: Pick<RoomMember, 'principalType' | 'displayAlias'>): Promise<boolean> {
  return confirm({
    ...(principalType === 'agent'
      ? { title: i18n.t('spaces_agent_remove_confirm_title', { name }) }
      : {
          title: i18n.t('spaces_member_remove_confirm'),
          message: i18n.t('spaces_member_remove_confirm_body', { name }),
        }),
    confirmLabel: i18n.t('spaces_member_remove_action'),
    cancelLabel: i18n.t('cancel'),
    destructive: true,
  });
}

export const tellRemovalFailed = (): void =>
  alert(i18n.t('error'), i18n.t('spaces_manage_action_failed'));
