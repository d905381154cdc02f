import { DEFAULT_AUTH_REDIRECT } from '@/service/sign-in/authRedirect';
import { AuthLayout } from '@/shell/AuthLayout';

export default function DesktopAuthLayout() {
  return <AuthLayout defaultRedirect={DEFAULT_AUTH_REDIRECT} />;
}
