/*
 * Renders the login form inside the shared sign-in page. The redirect parameter passes through
 * sanitizeAuthRedirect, together with the caller's default, before the form receives it as its
 * target.
 */
import { useLocalSearchParams } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { sanitizeAuthRedirect } from '@/service/sign-in/authRedirect';
import { LegalLine } from '@/sign-in/LegalLine';
import { LoginForm } from '@/sign-in/LoginForm';
import { SignInPage, type SignInPageProps } from '@/sign-in/SignInPage';

interface Props extends Pick<SignInPageProps, 'corner'> {
  defaultRedirect?: string;
}

export function LoginScreen({ defaultRedirect = '/', corner }: Props) {
  const { t } = useTranslation();
  // Comes from the address, so it may be missing or, when repeated, an array.
  const { redirect } = useLocalSearchParams();
  return (
    <SignInPage
      title={t('login_form_title_default')}
      titleTestID="native-login-title"
      corner={corner}
      footer={<LegalLine />}
    >
      <LoginForm redirectTo={sanitizeAuthRedirect(redirect, defaultRedirect)} />
    </SignInPage>
  );
}
