interface LaunchSubmissionOptions<Payload, Result> {
  /** Whether the dialog still belongs to the account that opened it. */
  isCurrent(): boolean;
  create(payload: Payload): Promise<Result>;
  onCommitted(result: Result, payload: Payload): void;
}

/**
 * Lets a dialog submit once at a time, and only while it is open for the same account. `submit` gives
 * whether the outcome was taken; a closed dialog hears of none, not even of a failure.
 */
export function createDesktopLaunchSubmission<Payload, Result>({
  isCurrent,
  create,
  onCommitted,
}: LaunchSubmissionOptions<Payload, Result>) {
  let isAlive = true;
  let isBusy = false;
  const isWanted = () => isAlive && isCurrent();

  return {
    async submit(payload: Payload): Promise<boolean> {
      if (isBusy || !isWanted()) return false;
      isBusy = true;
      try {
        const result = await create(payload);
        if (!isWanted()) return false;
        onCommitted(result, payload);
        return true;
      } catch (error) {
        if (isWanted()) throw error;
        return false;
      } finally {
        isBusy = false;
      }
    },
    dispose() {
      isAlive = false;
    },
  };
}
