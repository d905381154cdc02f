import type { Engine } from './engine';
import type { Faults } from './faults';

type Listener = (reason: unknown, promise: Promise<unknown>) => void;

const running = new Map<Engine, Faults>();
/** The listeners that Node had before, such as the test runner's. */
let others: Listener[] = [];

/**
 * Node reports all unhandled rejections here. Those from an app are recorded as the app's faults, and all
 * others are passed on.
 */
const onRejection: Listener = (reason, promise) => {
  for (const [{ global }, faults] of running) {
    if (promise instanceof global.Promise) {
      return faults.add('A rejected promise that nobody catches', reason);
    }
  }
  for (const listener of others) listener(reason, promise);
};

/** Collects rejections until the returned function is called. */
export function collectRejections(engine: Engine, faults: Faults): () => void {
  if (running.size === 0) {
    others = process.listeners('unhandledRejection');
    process.removeAllListeners('unhandledRejection');
    process.on('unhandledRejection', onRejection);
  }
  running.set(engine, faults);
  return () => {
    running.delete(engine);
    if (running.size > 0) return;
    process.off('unhandledRejection', onRejection);
    for (const listener of others) process.on('unhandledRejection', listener);
  };
}
