import { Redirect, useLocalSearchParams } from 'expo-router';
import { sanitizeAuthRedirect } from '@/service/sign-in/authRedirect';
import { useAuthStore } from '@/service/sign-in/authStore';
import { LoginScreen } from '@/sign-in/LoginScreen';
import { SignInRestored } from '@/web/account/SignInRestored';
import { LanguageButton } from '@/web/frame/LanguageButton';

/** The only account page of the browser surface. */
const HOME = '/account-security';

export function BrowserLogin() {
  return (
    <SignInRestored>
      <Login />
    </SignInRestored>
  );
}

function Login() {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const { redirect, otherAccount } = useLocalSearchParams();
  // A person who wants to use another account stays signed in until the other one has signed in.
  if (isAuthenticated && !otherAccount)
    return <Redirect href={sanitizeAuthRedirect(redirect, HOME)} />;
  return <LoginScreen defaultRedirect={HOME} corner={<LanguageButton />} />;
}
