import { i18n } from '@/i18n/setup';
import { confirm } from '@/platform/dialogs';

/** Whether an agent is to give up its own picture. */
export const askForOwnersAvatar = (): Promise<boolean> =>
  confirm({
    title: i18n.t('agents_avatar_use_mine'),
    message: i18n.t('agents_avatar_use_mine_confirm'),
    confirmLabel: i18n.t('confirm'),
    cancelLabel: i18n.t('cancel'),
  });
