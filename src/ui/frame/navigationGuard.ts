type Navigation = () => void;
/** Decides about a navigation: may run it at once, later or never. */
type Guard = (navigation: Navigation) => void;

/** Lets screens and dialogs with unsaved work delay or prevent a navigation away from them. */
export function createNavigationGuard() {
  let registrations: readonly { guard: Guard }[] = [];
  return {
    /** The returned function removes the guard. */
    register(guard: Guard): () => void {
      const registration = { guard };
      registrations = [...registrations, registration];
      return () => {
        registrations = registrations.filter((other) => other !== registration);
      };
    },

    /**
     * The guard that was registered last decides first, because its dialog is on top. When it runs the
     * navigation, the guard before it decides.
     */
    request(navigation: Navigation): void {
      const passAll = registrations.reduce<Navigation>(
        (next, { guard }) =>
          () =>
            guard(next),
        navigation,
      );
      passAll();
    },
  };
}

/**
 * Returns a guard that asks the person first. If they request other navigations while the question is open, only
 * the last one runs.
 */
export function askBeforeNavigation(ask: () => Promise<boolean>): Guard {
  let wanted: Navigation | null = null;
  return async (navigation) => {
    const isAsking = !!wanted;
    wanted = navigation;
    if (isAsking) return;
    const mayLeave = await ask();
    const last = wanted;
    wanted = null;
    if (mayLeave) last();
  };
}

/**
 * The app's guard. The router sends no event to a screen whose whole stack is replaced, or to a dialog above a page
 * that changes. So pass such a navigation to `request`, which asks the guards first.
 */
export const navigationGuard = createNavigationGuard();
