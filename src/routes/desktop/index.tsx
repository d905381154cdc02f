import { DEFAULT_AUTH_REDIRECT } from '@/service/sign-in/authRedirect';
import { IndexRedirect } from '@/shell/IndexRedirect';

export default function DesktopIndex() {
  return <IndexRedirect home={DEFAULT_AUTH_REDIRECT} />;
}
