import type { Engine } from '../engine';
import type { Foreign } from '../realm';
import type { Parts } from './reactModules';

/** The app's thread is always idle, because nothing is drawn on it here. */
const IDLE = { didTimeout: false, timeRemaining: () => 20 };

export const scheduling = ({ enter }: Engine): Parts => ({
  NativeMicrotasksCxx: {
    queueMicrotask: (task: Foreign) => queueMicrotask(() => enter(task)),
  },
  NativeIdleCallbacksCxx: {
    // Unlike the app's timers, this also works while Android has paused the app.
    requestIdleCallback: (task: Foreign) => Number(setTimeout(() => enter(() => task(IDLE)), 1)),
    cancelIdleCallback: (id: number) => clearTimeout(id),
  },
});
