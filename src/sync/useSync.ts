import { useLayoutEffect } from 'react';
import { startSync } from '@/sync/startSync';

/**
 * Returns a hook that runs the sync while at least one component that uses the hook is mounted. A link from
 * outside can mount the main screens a second time. If each mount had its own sync, the second would close
 * the relay and the engine of the first.
 */
function createUseSync(start: () => () => void) {
  let mountCount = 0;
  let stop: (() => void) | undefined;

  function onMount(): () => void {
    if (mountCount === 0) stop = start();
    mountCount += 1;
    return () => {
      mountCount -= 1;
      if (mountCount === 0) stop?.();
    };
  }

  // biome-ignore lint/correctness/noComponentHookFactories: called once, when a module loads
  return function useSync(): void {
    // The screens send requests in their effects, which run before an effect of the frame around them. Only a layout
    // effect starts the sync before that.
    useLayoutEffect(onMount, []);
  };
}

/** Runs the sync while the main screens are mounted. */
export const useSync = createUseSync(() => startSync());
