import { i18n } from '@/i18n/setup';
import { confirm } from '@/platform/dialogs';

export const confirmDiscard = (): Promise<boolean> =>
  confirm({
    title: i18n.t('agents_unsaved_title'),
    message: i18n.t('agents_unsaved_message'),
    confirmLabel: i18n.t('agents_discard_changes'),
    cancelLabel: i18n.t('cancel'),
    destructive: true,
  });
