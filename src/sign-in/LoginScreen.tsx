import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useWindowDimensions } from 'react-native';
import { os } from '@/platform/os';
import { surface } from '@/platform/surface';
import { sanitizeAuthRedirect } from '@/service/authRedirect';
import type { AuthPublicConfig } from '@/service/phoneLogin';
import { getPublicSiteUrl } from '@/service/serverAddress';
import { PhoneLoginSection } from '@/sign-in/phone/PhoneLoginSection';
import { useAuthPublicConfig } from '@/sign-in/phone/useAuthPublicConfig';
import { usePhoneLogin } from '@/sign-in/phone/usePhoneLogin';
import { canShowQrLogin } from '@/sign-in/qr/canShowQrLogin';
import { QrLoginPanel } from '@/sign-in/qr/QrLoginPanel';
import { useQrLogin } from '@/sign-in/qr/useQrLogin';
import { SignInPage } from '@/sign-in/SignInPage';
import { SegmentedTabs } from '@/ui/SegmentedTabs';
import { Text } from '@/ui/Text';
import { TextLink } from '@/ui/TextLink';

export function LoginScreen({ defaultRedirect }: { defaultRedirect?: string }) {
  return <LoginScreenBody config={useAuthPublicConfig()} defaultRedirect={defaultRedirect} />;
}

interface BodyProps {
  config: AuthPublicConfig;
  defaultRedirect?: string;
}

export function LoginScreenBody({ config, defaultRedirect = '/' }: BodyProps) {
  const { t } = useTranslation();
  const { width } = useWindowDimensions();
  const { redirect } = useLocalSearchParams<{ redirect?: string }>();
  const redirectTo = sanitizeAuthRedirect(redirect, defaultRedirect);

  const offersQr = canShowQrLogin(surface === 'phone' ? os : 'web', width, surface === 'desktop');
  const [tab, setTab] = useState<'phone' | 'qr'>('phone');
  if (tab === 'qr' && !offersQr) setTab('phone');

  const login = usePhoneLogin({ captchaAppId: config.tencentCaptchaAppId ?? '', redirectTo });
  const qr = useQrLogin(tab === 'qr', redirectTo);

  return (
    <SignInPage
      title={t('login_form_title_default')}
      titleTestID="native-login-title"
      footer={<LegalLine />}
    >
      {offersQr && (
        <SegmentedTabs
          tabs={[
            { id: 'phone', label: t('phone_login'), testID: 'login-tab-phone' },
            { id: 'qr', label: t('qr_login'), testID: 'login-tab-qr' },
          ]}
          selected={tab}
          onSelect={(chosen) => {
            setTab(chosen);
            login.clearError();
          }}
        />
      )}
      {tab === 'qr' ? (
        <QrLoginPanel {...qr} onRefresh={qr.createQr} />
      ) : (
        <PhoneLoginSection login={login} />
      )}
    </SignInPage>
  );
}

function LegalLine() {
  const { t } = useTranslation();
  return (
    <Text step="metadata" tone="muted" centred>
      {t('login_legal_prefix')}
      <TextLink
        url={`${getPublicSiteUrl().replace(/\/+$/, '')}/privacy`}
        testID="login-privacy"
        label={t('privacy_title')}
      />
    </Text>
  );
}
