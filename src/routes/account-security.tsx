import { AccountSecurityPage } from '@/sign-in/account-security/AccountSecurityPage';
import { profileAccountClient } from '@/sync/account/clients/profileAccountClient';

export default function AccountSecurityRoute() {
  return <AccountSecurityPage accountClient={profileAccountClient} />;
}
