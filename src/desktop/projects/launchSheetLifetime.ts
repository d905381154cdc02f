interface SheetLifetimeOptions {
  /** Who is signed in. */
  account(): string | null;
  /** Gives another value for each opening of the sheet, and null while it is closed. */
  context(): unknown;
  subscribeAccount(listener: () => void): () => void;
  close(): void;
}

/**
 * Closes a sheet that its account, or the place that shows it, has left behind. One that is shown
 * again at once, or was opened anew meanwhile, stays.
 */
export function createDesktopLaunchSheetLifetime(options: SheetLifetimeOptions) {
  const { account, context, subscribeAccount, close } = options;
  let known = account();
  let starts = 0;
  let isStarted = false;

  function follow(): void {
    if (account() === known) return;
    known = account();
    close();
  }

  return {
    start(): () => void {
      isStarted = true;
      const start = ++starts;
      const unsubscribe = subscribeAccount(follow);
      follow();
      return () => {
        isStarted = false;
        unsubscribe();
        const left = context();
        queueMicrotask(() => {
          if (!isStarted && starts === start && left !== null && context() === left) close();
        });
      };
    },
  };
}
