import { DEFAULT_AUTH_REDIRECT } from '@/service/sign-in/authRedirect';
import { IndexRedirect } from '@/shell/IndexRedirect';

export const DesktopIndexRedirect = () => <IndexRedirect home={DEFAULT_AUTH_REDIRECT} />;
