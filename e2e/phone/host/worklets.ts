import type { Engine } from './engine';

/**
 * On a phone, animations run outside the app, on the thread that draws. If the global "jest" exists,
 * Reanimated runs them in the app's own engine instead. Whatever it still sends to that thread is
 * ignored here.
 */
export const installWorklets = ({ run }: Engine) =>
  run(`
    globalThis.jest = {};
    globalThis._getAnimationTimestamp = () => nativePerformanceNow();
    globalThis.__workletsModuleProxy = new Proxy({}, {
      get: (target, name) => (typeof name === 'symbol' ? undefined : () => ({})),
      has: () => true,
    });
    globalThis.__customSerializationRegistry = [{ determine: () => true, pack: () => null }];
  `);
