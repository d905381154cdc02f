/** Sends events to the connected clients. */
export interface Outbox {
  toAccount(accountId: string, event: string, payload: Record<string, unknown>): void;
  /**
   * Sends an event of a machine to all connections that follow the machine. With `accountId`, only to those
   * of this account.
   */
  toFollowers(
    machineId: string,
    event: string,
    payload: Record<string, unknown>,
    accountId?: string,
  ): void;
  /** Closes the connections of an account. With `deviceId`, only those of this device. */
  disconnect(code: number, reason: string, accountId: string, deviceId?: string): void;
}
