import type { Engine } from './engine';

/**
 * Animations that would run beside the app, on the thread that draws. Reanimated runs them in the
 * app's own engine when it finds this name, and then asks the other thread for nothing that counts.
 */
export const installWorklets = ({ run }: Engine) =>
  run(`
    globalThis.jest = {};
    globalThis.__workletsModuleProxy = new Proxy({}, {
      get: (target, name) => (typeof name === 'symbol' ? undefined : () => ({})),
      has: () => true,
    });
  `);
