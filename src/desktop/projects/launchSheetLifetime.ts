interface SheetLifetimeOptions {
  /** The account that is signed in. */
  account(): string | null;
  /** Returns another value for each opening of the sheet, and null while the sheet is closed. */
  context(): unknown;
  subscribeAccount(listener: () => void): () => void;
  close(): void;
}

/**
 * Closes a sheet when the account changes, or when the component that shows the sheet is unmounted. The
 * sheet stays open if the component is mounted again at once, or if the sheet was opened again meanwhile.
 */
export function createDesktopLaunchSheetLifetime(options: SheetLifetimeOptions) {
  const { account, context, subscribeAccount, close } = options;
  let known = account();
  let starts = 0;
  let isStarted = false;

  function closeIfChanged(): void {
    if (account() === known) return;
    known = account();
    close();
  }

  return {
    start(): () => void {
      isStarted = true;
      const start = ++starts;
      const unsubscribe = subscribeAccount(closeIfChanged);
      closeIfChanged();
      return () => {
        isStarted = false;
        unsubscribe();
        const contextAtStop = context();
        queueMicrotask(() => {
          if (
            !isStarted &&
            starts === start &&
            contextAtStop !== null &&
            context() === contextAtStop
          )
            close();
        });
      };
    },
  };
}
