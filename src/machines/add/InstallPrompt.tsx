import { useTranslation } from 'react-i18next';
import { PromptToCopy } from '@/machines/setup/PromptToCopy';
import { setupAddresses } from '@/machines/setup/setupAddresses';

/** A prompt to copy. The person gives it to an AI on the computer, which then installs the daemon. */
export function InstallPrompt() {
  const { t } = useTranslation();
  const url = setupAddresses.VANTOREL_AGENT_INSTALL_DOC_URL;
  return (
    <PromptToCopy
      title={t('setup_install_with_ai')}
      hint={t('setup_copy_prompt_to_computer_ai')}
      copyLabel={t('setup_copy_install_prompt')}
      prompt={t('setup_client_install_prompt', { url })}
      testID="client-install-prompt"
    />
  );
}
