import { DeviceAuthorizationScreen } from '@/sign-in/authorization/DeviceAuthorizationScreen';
import { LanguageButton } from '@/web/frame/LanguageButton';

export function BrowserAuthorization() {
  return <DeviceAuthorizationScreen corner={<LanguageButton />} />;
}
