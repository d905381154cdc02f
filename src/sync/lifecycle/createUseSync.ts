import { useEffect } from 'react';

/** Gives the hook that runs a sync for as long as the calling component is mounted. */
export function createUseSync(start: () => () => void) {
  // biome-ignore lint/correctness/noComponentHookFactories: called once, when a module loads
  return function useSync(): void {
    useEffect(start, []);
  };
}
