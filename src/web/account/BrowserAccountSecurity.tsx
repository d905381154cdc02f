import { AccountSecurityPage } from '@/sign-in/account-security/AccountSecurityPage';
import { profileAccountClient } from '@/sync/account/clients/profileAccountClient';
import { FirstSteps } from '@/web/account/FirstSteps';
import { SignInRestored } from '@/web/account/SignInRestored';

export function BrowserAccountSecurity() {
  return (
    <SignInRestored>
      <AccountSecurityPage accountClient={profileAccountClient} links={<FirstSteps />} />
    </SignInRestored>
  );
}
