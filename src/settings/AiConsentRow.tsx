/*
 * Shows a settings row that asks before it withdraws the account's AI data consents. The question
 * also offers the privacy policy, which changes nothing.
 */
import { useTranslation } from 'react-i18next';
import { revokeAiDataConsents } from '@/consent/aiDataConsent';
import { alert } from '@/platform/dialogs';
import { openUrl } from '@/platform/openUrl';
import { PUBLIC_SITE_URL } from '@/service/settings';
import { Row } from '@/ui/list/Row';
import { tell } from '@/ui/status/tell';

/**
 * A failure to open the page is dropped here, so it leaves no unhandled rejection.
 */
const openPrivacyPolicy = () => openUrl(`${PUBLIC_SITE_URL}/privacy`).catch(() => {});

export function AiConsentRow({ userId }: { userId: string }) {
  const { t } = useTranslation();
  const title = t('ai_consent_settings_title');
  // Both handlers belong to one `then`, so the warning covers a failed withdrawal but not an error
  // in `tell`.
  const withdraw = () =>
    revokeAiDataConsents(userId).then(
      () => tell('ai_consent_revoked'),
      (error) => console.warn('[consent] withdrawing failed', error),
    );
  const ask = () =>
    alert(title, t('ai_consent_settings_body'), [
      { text: t('cancel'), style: 'cancel' },
      { text: t('ai_consent_privacy'), onPress: openPrivacyPolicy },
      { text: t('ai_consent_revoke'), style: 'destructive', onPress: withdraw },
    ]);
  return (
    <Row icon="shield-checkmark-outline" title={title} onPress={ask} testID="settings-consent" />
  );
}
