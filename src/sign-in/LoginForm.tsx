import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useWindowDimensions } from 'react-native';
import { os } from '@/platform/os';
import { surface } from '@/platform/surface';
import { PhoneLoginSection } from '@/sign-in/phone/PhoneLoginSection';
import { usePhoneLogin } from '@/sign-in/phone/usePhoneLogin';
import { QrLoginPanel } from '@/sign-in/qr/QrLoginPanel';
import { canShowQrLogin } from '@/sign-in/qr/qrLoginSession';
import { useQrLogin } from '@/sign-in/qr/useQrLogin';
import { SegmentedTabs } from '@/ui/input/SegmentedTabs';

/** All ways to sign in: by phone number and by QR code. `LoginScreen` adds the page around them. */
export function LoginForm({ redirectTo }: { redirectTo: string }) {
  const { t } = useTranslation();
  const { width } = useWindowDimensions();

  const offersQr = canShowQrLogin(surface === 'phone' ? os : 'web', width, surface === 'desktop');
  const [tab, setTab] = useState<'phone' | 'qr'>('phone');
  if (tab === 'qr' && !offersQr) setTab('phone');

  const login = usePhoneLogin({ redirectTo });
  const qr = useQrLogin(tab === 'qr', redirectTo);

  return (
    <>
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
    </>
  );
}
