type Navigation = () => void;
/** May run the navigation at once, later or never. */
type Guard = (navigation: Navigation) => void;

/** One place for a screen with unsaved work to hold what would lead away from it. */
export function createNavigationGuard() {
  let registered: { guard: Guard } | null = null;
  return {
    /** The last one to register decides. The returned function ends only this registration. */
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

/** The phone's. Needed only where the whole stack is replaced, of which its screens hear nothing. */
export const navigationGuard = createNavigationGuard();
