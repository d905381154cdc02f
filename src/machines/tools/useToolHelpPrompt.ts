import { useTranslation } from 'react-i18next';
import { setupAddresses } from '@/machines/setup/setupAddresses';

/** What to tell an AI on the computer, so that it connects the tool whose name was typed. */
export function useToolHelpPrompt(typed: string): string {
  const { t } = useTranslation();
  const agent = typed.trim().replace(/\s+/g, ' ');
  const { VANTOREL_SKILL_URL: skillUrl, VANTOREL_AGENT_INSTALL_DOC_URL: installUrl } =
    setupAddresses;
  return agent && t('machine_agents_help_prompt', { agent, skillUrl, installUrl });
}
