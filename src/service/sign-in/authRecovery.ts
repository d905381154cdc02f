import { create } from 'zustand';

/** The state of the sign-in that is stored on this device. */
export type DesktopCredentialStatus = 'unavailable' | 'corrupt' | 'revoked' | 'expired' | 'missing';

const ISSUES = {
  unavailable: 'credential-store-unavailable',
  corrupt: 'credential-corrupt',
  revoked: 'access-revoked',
  expired: 'session-expired',
  missing: null,
} as const;

/** Why somebody who did not sign out has to sign in again. */
export type DesktopRecoveryIssue = NonNullable<(typeof ISSUES)[DesktopCredentialStatus]>;

export const useAuthRecovery = create<{ issue: DesktopRecoveryIssue | null }>(() => ({
  issue: null,
}));

export function setDesktopAuthRecoveryStatus(status: DesktopCredentialStatus): void {
  const issue = ISSUES[status];
  if (issue !== useAuthRecovery.getState().issue) useAuthRecovery.setState({ issue });
}
