/** How the parts of the service reach the connected clients. */
export interface Outbox {
  /** An event for every connection of an account. */
  toAccount(accountId: string, event: string, payload: Record<string, unknown>): void;
  /** An event of a machine for every connection that follows it, or those of one account. */
  toFollowers(
    machineId: string,
    event: string,
    payload: Record<string, unknown>,
    accountId?: string,
  ): void;
  /** Ends the connections of an account, or only those of one of its devices. */
  disconnect(code: number, reason: string, accountId: string, deviceId?: string): void;
}
