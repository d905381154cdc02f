import { create } from 'zustand';

/** What became of the sign-in that this installation kept. */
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
