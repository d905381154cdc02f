/*
 * Lays out two ways to install the command-line client, a command to copy and a prompt for an AI,
 * followed by the choices for signing in. It keeps no state besides the failure to open the guide.
 * A user who already has a code is handed to the parent through `onHaveCode`, which decides where
 * to go.
 */
import { useTranslation } from 'react-i18next';
import { SetupCopy } from '@/machines/setup/SetupCopy';
import { SetupRow } from '@/machines/setup/SetupRow';
import { SetupText } from '@/machines/setup/SetupText';
import { setupAddresses, VANTOREL_CLI_INSTALL_COMMAND } from '@/machines/setup/setupAddresses';
import { useOpenSetupPage } from '@/machines/setup/useOpenSetupPage';
import { ErrorLine } from '@/ui/status/ErrorLine';

/** How to install the command-line client, by hand or with the help of an AI. */
export function ServerSteps({ onHaveCode }: { onHaveCode: () => void }) {
  const { t } = useTranslation();
  // Used twice, so the guide opened by hand and the one named in the AI's prompt are the same
  // page.
  const url = setupAddresses.VANTOREL_AGENT_INSTALL_DOC_URL;
  // The failure is shown right below the row that opens the guide, and the rest of the steps stay
  // usable.
  const [guideFailure, openGuide] = useOpenSetupPage(url);

  return (
    <>
      <SetupText>{t('setup_server_intro')}</SetupText>
      <SetupText title>{t('setup_manual_install')}</SetupText>
      <SetupText>{t('setup_terminal_hint')}</SetupText>
      <SetupCopy isCommand value={VANTOREL_CLI_INSTALL_COMMAND} label={t('copy')} />
      <SetupRow title={t('setup_environment_guide')} icon="open-outline" onPress={openGuide} />
      <ErrorLine text={guideFailure} />
      <SetupText title>{t('setup_ai_install')}</SetupText>
      <SetupCopy value={t('setup_ai_prompt', { url })} label={t('copy_agent_install_prompt')} />
      <SetupText title>{t('setup_sign_in_choices')}</SetupText>
      <SetupText>{t('setup_browser_login')}</SetupText>
      <SetupText>{t('setup_code_login')}</SetupText>
      <SetupRow title={t('setup_have_code')} onPress={onHaveCode} />
    </>
  );
}
