export interface CurrentOnly {
  /** Starts a request and returns the test whether its answer is still wanted. */
  begin(): () => boolean;
  /** The answer of the running request is no longer wanted. */
  cancel(): void;
}

/**
 * Tells a wanted answer from a late one: an answer counts until a newer request begins, the request
 * is cancelled, or `owner` (the account or session it was asked for) is no longer the same.
 */
export function currentOnly(owner: () => unknown = () => undefined): CurrentOnly {
  let latest = 0;
  return {
    begin() {
      const request = ++latest;
      const askedFor = owner();
      return () => request === latest && Object.is(owner(), askedFor);
    },
    cancel() {
      latest++;
    },
  };
}
