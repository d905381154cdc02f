export interface CurrentOnly {
  /** Call this before a request. The returned function tells whether the answer is still wanted. */
  begin(): () => boolean;
  /** From now on, the answer to the running request is no longer wanted. */
  cancel(): void;
}

/**
 * Finds out whether the answer to a request is still wanted. An answer is not wanted if a newer request has
 * begun, if its request was cancelled, or if `owner` (for example the account) returns another value than
 * before.
 */
export function currentOnly(owner: () => unknown = () => undefined): CurrentOnly {
  let latest = 0;
  return {
    begin() {
      const request = ++latest;
      const ownerBefore = owner();
      return () => request === latest && Object.is(owner(), ownerBefore);
    },
    cancel() {
      latest++;
    },
  };
}
