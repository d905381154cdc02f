import { useTranslation } from 'react-i18next';
import { siteAddress } from '@/service/http/serverAddress';
import { Text, type TextStep } from '@/ui/Text';
import { TextLink } from '@/ui/text/TextLink';

/** The link to the privacy policy, which is shown below every form for signing in. */
export function LegalLine({ step = 'metadata' }: { step?: TextStep }) {
  const { t } = useTranslation();
  return (
    <Text step={step} tone="muted" centred>
      {t('login_legal_prefix')}
      <TextLink url={siteAddress('/privacy')} testID="login-privacy" label={t('privacy_title')} />
    </Text>
  );
}
