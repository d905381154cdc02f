import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { setupAddresses } from '@/machines/setup/setupAddresses';
import { AccessibleButton } from '@/ui/AccessibleButton';
import { ErrorLine } from '@/ui/ErrorLine';
import { Icon } from '@/ui/Icon';
import { Row } from '@/ui/list/Row';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/themedStyles';
import { useCopyFeedback } from '@/ui/useCopyFeedback';

const COPIED_FOR_MS = 1500;

/** What to tell an AI on the computer, so that it does the installing. */
export function InstallPrompt() {
  const styles = useStyles();
  const { t } = useTranslation();
  const url = setupAddresses.VANTOREL_AGENT_INSTALL_DOC_URL;
  const prompt = t('setup_client_install_prompt', { url });
  const [status, copy] = useCopyFeedback(prompt, COPIED_FOR_MS);
  const isCopied = status === 'copied';

  return (
    <View testID="client-install-prompt">
      <Row
        title={t('setup_install_with_ai')}
        detail={t('setup_copy_prompt_to_computer_ai')}
        trailing={
          <AccessibleButton
            accessibilityLabel={t(isCopied ? 'copied' : 'setup_copy_install_prompt')}
            onPress={copy}
            style={({ pressed }) => [styles.copy, pressed && styles.pressed]}
          >
            <Icon name={isCopied ? 'checkmark' : 'copy-outline'} size={20} tone="brand" />
          </AccessibleButton>
        }
      />
      <View style={styles.below}>
        <View style={styles.prompt}>
          <Text selectable step="secondary" tone="secondary">
            {prompt}
          </Text>
        </View>
        {status === 'failed' && <ErrorLine text={t('setup_copy_failed')} />}
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  copy: {
    width: 44,
    height: 44,
    borderRadius: 22,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.brandLight,
  },
  pressed: { opacity: 0.6 },
  below: { gap: 8, paddingHorizontal: 16, paddingBottom: 16 },
  prompt: { padding: 12, borderRadius: 10, backgroundColor: colors.surfaceHover },
}));
