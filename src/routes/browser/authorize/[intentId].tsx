import { DeviceAuthorizationScreen } from '@/sign-in/authorization/DeviceAuthorizationScreen';
import { LanguageButton } from '@/web/frame/LanguageButton';

export default function AuthorizeRoute() {
  return <DeviceAuthorizationScreen corner={<LanguageButton />} />;
}
