import { useEffect } from 'react';

/**
 * Gives the hook that runs a sync for as long as a calling component is mounted. Callers share it:
 * a link from outside the main screens can lay a second frame over the first, and a sync of its own
 * would take the relay and the engine away with it.
 */
export function createUseSync(start: () => () => void) {
  let holders = 0;
  let stop: (() => void) | undefined;

  function hold(): () => void {
    if (holders === 0) stop = start();
    holders += 1;
    return () => {
      holders -= 1;
      if (holders === 0) stop?.();
    };
  }

  // biome-ignore lint/correctness/noComponentHookFactories: called once, when a module loads
  return function useSync(): void {
    useEffect(hold, []);
  };
}
