import { create } from 'zustand';

/**
 * What is wrong with the sign-in that is stored on this device. "missing": nobody is signed in, or nothing
 * is wrong.
 */
export type DesktopCredentialStatus = 'unavailable' | 'corrupt' | 'revoked' | 'expired' | 'missing';

const ISSUES = {
  unavailable: 'credential-store-unavailable',
  corrupt: 'credential-corrupt',
  revoked: 'access-revoked',
  expired: 'session-expired',
  missing: null,
} as const;

/** Why a person has to sign in again without having signed out. */
export type DesktopRecoveryIssue = NonNullable<(typeof ISSUES)[DesktopCredentialStatus]>;

export const useAuthRecovery = create<{ issue: DesktopRecoveryIssue | null }>(() => ({
  issue: null,
}));

export function setDesktopAuthRecoveryStatus(status: DesktopCredentialStatus): void {
  const issue = ISSUES[status];
  if (issue !== useAuthRecovery.getState().issue) useAuthRecovery.setState({ issue });
}
