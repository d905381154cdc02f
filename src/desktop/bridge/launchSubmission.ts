interface LaunchSubmissionOptions<Payload, Result> {
  /** Whether the dialog still belongs to the account that opened it. */
  isCurrent(): boolean;
  create(payload: Payload): Promise<Result>;
  onCommitted(result: Result, payload: Payload): void;
}

/**
 * Runs one submission of a dialog at a time, and only while the dialog is open for the same account.
 * `submit` returns whether `onCommitted` was called. If the dialog closes or the account changes during the
 * submission, its result or failure is ignored.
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
