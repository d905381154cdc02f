import type { Engine } from '../engine';
import type { Foreign } from '../realm';
import type { Parts } from './reactModules';

/** The app's thread is always idle, because nothing is drawn on it here. */
const IDLE = { didTimeout: false, timeRemaining: () => 20 };

export const scheduling = ({ enter, global }: Engine): Parts => ({
  NativeMicrotasksCxx: {
    queueMicrotask: (task: Foreign) => queueMicrotask(() => enter(task)),
  },
  NativeIdleCallbacksCxx: {
    requestIdleCallback: (task: Foreign) => global.setTimeout(() => task(IDLE), 1),
    cancelIdleCallback: (id: number) => global.clearTimeout(id),
  },
});
