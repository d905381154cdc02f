import { i18n } from '@/i18n/setup';
import { alert, confirm } from '@/platform/dialogs';
import { confirmMemberRemoval } from '@/rooms/confirmMemberRemoval';
import { agentQuestion } from './actionWords';
import type { ActionsScreen } from './participationActions';

export const participationDialogs: ActionsScreen = {
  confirm(action, agentName) {
    // The phone asks this in the same words wherever a member is removed.
    if (action === 'remove') {
      return confirmMemberRemoval({ principalType: 'agent', displayAlias: agentName });
    }
    const { body: message, ...question } = agentQuestion(action, agentName, i18n.t);
    return confirm({ ...question, message, cancelLabel: i18n.t('cancel') });
  },
  alert: (title, message) => alert(i18n.t(title), i18n.t(message)),
};
