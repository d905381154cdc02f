import type { Engine } from './engine';

/**
 * Animations that would run beside the app, on the thread that draws. With the name "jest" about,
 * Reanimated runs them in the app's own engine; whatever it still sends to that thread is lost here,
 * so it need not be fit for the journey.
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
