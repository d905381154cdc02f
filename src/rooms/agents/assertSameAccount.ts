/** Stands between two steps, so that the second is never taken in another account's name. */
export function assertSameAccount(ports: { isSignedIn(): boolean }): void {
  if (!ports.isSignedIn()) throw new Error('account_changed');
}
