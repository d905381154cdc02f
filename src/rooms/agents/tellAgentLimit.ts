/*
 * Opens a translated dialog that puts the given agent limit into its text.
 */
import { i18n } from '@/i18n/setup';
import { alert } from '@/platform/dialogs';

export const tellAgentLimit = (limit: number): void =>
  alert(
    i18n.t('spaces_agent_member_limit_title'),
    i18n.t('spaces_agent_member_limit_body', { limit }),
  );
