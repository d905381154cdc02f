import { useLocalSearchParams } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { DesktopLoginFrame } from '@/desktop/sign-in/DesktopLoginFrame';
import { DesktopRecoveryNotice } from '@/desktop/sign-in/DesktopRecoveryNotice';
import { DEFAULT_AUTH_REDIRECT, sanitizeAuthRedirect } from '@/service/sign-in/authRedirect';
import { LoginForm } from '@/sign-in/LoginForm';

export function DesktopLoginScreen() {
  const { t } = useTranslation();
  const { redirect, mode } = useLocalSearchParams();
  const redirectTo = sanitizeAuthRedirect(redirect, DEFAULT_AUTH_REDIRECT);
  return (
    <DesktopLoginFrame
      title={t(mode === 'signup' ? 'login_form_title_signup' : 'login_form_title_default')}
      redirectTo={redirectTo}
    >
      <DesktopRecoveryNotice />
      <LoginForm redirectTo={redirectTo} />
    </DesktopLoginFrame>
  );
}
