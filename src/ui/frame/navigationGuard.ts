type Navigation = () => void;
/** Decides about a navigation: may run it at once, later or never. */
type Guard = (navigation: Navigation) => void;

/** Lets a screen with unsaved work delay or prevent a navigation away from it. */
export function createNavigationGuard() {
  let registered: { guard: Guard } | null = null;
  return {
    /** The guard that was registered last decides. The returned function removes only this guard. */
    register(guard: Guard): () => void {
      const registration = { guard };
      registered = registration;
      return () => {
        if (registered === registration) registered = null;
      };
    },

    request(navigation: Navigation): void {
      if (registered) registered.guard(navigation);
      else navigation();
    },
  };
}

/**
 * The phone's guard. Screens get no event when the whole stack of screens is replaced. So pass such a navigation
 * to `request`, which asks the guard first.
 */
export const navigationGuard = createNavigationGuard();
