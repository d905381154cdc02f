import { router } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { DEFAULT_AUTH_REDIRECT } from '@/service/sign-in/authRedirect';
import { qrLoginDeepLink } from '@/service/sign-in/qrLogin';
import { createQrLoginSession } from '@/sign-in/qr/qrLoginSession';
import { useModel } from '@/ui/useModel';

/** Signs this device in by QR code. Whenever `enabled` becomes true, a new code is created. */
export function useQrLogin(enabled: boolean, redirect = DEFAULT_AUTH_REDIRECT) {
  const { t } = useTranslation();
  const [{ qrId, qrStatus, failure, failureCode: code }, { createQr }] = useModel(() => {
    const session = createQrLoginSession(() => router.replace(redirect));
    return { ...session, start: enabled ? session.createQr : undefined };
  }, [enabled, redirect]);

  const error = failure ? t(failure, { code }) : '';
  return { qrText: qrId && qrLoginDeepLink(qrId), qrStatus, error, createQr };
}
