/** Sends events to the connected clients. */
export interface Outbox {
  /** To all connections of an account. */
  toAccount(accountId: string, event: string, payload: Record<string, unknown>): void;
  /** An event of a machine, to all connections that follow it, or only those of one account. */
  toFollowers(
    machineId: string,
    event: string,
    payload: Record<string, unknown>,
    accountId?: string,
  ): void;
  /** Closes the connections of an account, or only those of one of its devices. */
  disconnect(code: number, reason: string, accountId: string, deviceId?: string): void;
}
