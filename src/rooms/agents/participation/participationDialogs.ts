import { i18n } from '@/i18n/setup';
import { alert, confirm } from '@/platform/dialogs';
import { confirmMemberRemoval } from '@/rooms/confirmMemberRemoval';
import type { ActionsScreen } from './participationActions';

const questions = {
  stop: () =>
    confirm({
      title: i18n.t('agent_task_stop_confirm_title'),
      message: i18n.t('agent_task_stop_confirm'),
      confirmLabel: i18n.t('agent_task_stop_action'),
      cancelLabel: i18n.t('cancel'),
      destructive: true,
    }),
  restart: (agent: string) =>
    confirm({
      title: i18n.t('session_restart_confirm_title', { agent }),
      message: i18n.t('session_restart_confirm'),
      confirmLabel: i18n.t('session_restart_confirm_action'),
      cancelLabel: i18n.t('cancel'),
    }),
  remove: (displayAlias: string) => confirmMemberRemoval({ principalType: 'agent', displayAlias }),
};

export const participationDialogs: ActionsScreen = {
  confirm: (action, agentName) => questions[action](agentName),
  alert: (title, message) => alert(i18n.t(title), i18n.t(message)),
};
