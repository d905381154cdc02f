import type { Engine } from '../engine';
import type { Foreign } from '../realm';
import type { Parts } from './reactModules';

/** The app has time whenever it asks: nothing here draws on its thread. */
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
