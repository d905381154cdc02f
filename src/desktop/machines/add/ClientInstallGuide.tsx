import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { PromptToCopy } from '@/desktop/machines/PromptToCopy';
import { setupAddresses } from '@/machines/setup/setupAddresses';
import { DesktopRow } from '@/ui/desktop/DesktopRow';
import { DesktopSection } from '@/ui/desktop/DesktopSection';

/** The client is best installed by an AI on the computer itself, which needs only be told to. */
export function ClientInstallGuide({ onOpenManualInstall }: { onOpenManualInstall(): void }) {
  const { t } = useTranslation();
  const url = setupAddresses.VANTOREL_AGENT_INSTALL_DOC_URL;
  return (
    <DesktopSection>
      <View style={styles.prompt}>
        <PromptToCopy
          title={t('setup_install_with_ai')}
          hint={t('setup_copy_prompt_to_computer_ai')}
          copyLabel={t('setup_copy_install_prompt')}
          prompt={t('setup_client_install_prompt', { url })}
        />
      </View>
      <DesktopRow label={t('setup_manual_install_client')} onPress={onOpenManualInstall} />
    </DesktopSection>
  );
}

const styles = StyleSheet.create({ prompt: { padding: 12 } });
