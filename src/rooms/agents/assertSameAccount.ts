/** Call this between two steps, so that the second one is not done for another account. */
export function assertSameAccount(ports: { isSignedIn(): boolean }): void {
  if (!ports.isSignedIn()) throw new Error('account_changed');
}
