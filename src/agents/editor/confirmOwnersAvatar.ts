import { i18n } from '@/i18n/setup';
import { confirm } from '@/platform/dialogs';
import { nameFirst } from '@/ui/text/nameFirst';

/** Asks whether to remove the agent's own picture and show its owner's instead. */
export const confirmOwnersAvatar = (agentName: string): Promise<boolean> =>
  confirm({
    title: i18n.t('agents_avatar_use_mine'),
    message: nameFirst(agentName, i18n.t('agents_avatar_use_mine_confirm')),
    confirmLabel: i18n.t('confirm'),
    cancelLabel: i18n.t('cancel'),
  });
