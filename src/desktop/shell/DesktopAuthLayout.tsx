import { DEFAULT_AUTH_REDIRECT } from '@/service/sign-in/authRedirect';
import { AuthLayout } from '@/shell/AuthLayout';

export const DesktopAuthLayout = () => <AuthLayout defaultRedirect={DEFAULT_AUTH_REDIRECT} />;
