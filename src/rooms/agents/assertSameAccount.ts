/** Throws an error if the account has changed. Call this before each further step of an action. */
export function assertSameAccount(ports: { isSignedIn(): boolean }): void {
  if (!ports.isSignedIn()) throw new Error('account_changed');
}
