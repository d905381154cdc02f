/*
 * Shows the device page with the app's account client and no extra links.
 */
import { profileAccountClient } from '@/sync/account/clients/profileAccountClient';
import { AccountSecurityPage } from './AccountSecurityPage';

export function AccountSecurityRoute() {
  return <AccountSecurityPage accountClient={profileAccountClient} />;
}
