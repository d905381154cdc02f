import { DEFAULT_AUTH_REDIRECT } from '@/service/authRedirect';
import { AuthLayout } from '@/shell/AuthLayout';

export default function DesktopAuthLayout() {
  return <AuthLayout defaultRedirect={DEFAULT_AUTH_REDIRECT} />;
}
