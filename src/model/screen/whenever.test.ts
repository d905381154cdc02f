/*
 * Logs the runs and clean-ups of one watch on a store to check their order.
 */
import { expect, it } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { whenever } from './whenever';

it('ends each run before the next one, even if a run changes a source', () => {
  const store = createStore(() => ({ n: 0, other: 0 }));
  const log: string[] = [];
  const end = whenever(
    [store],
    () => [store.getState().n],
    ([n]) => {
      log.push(`run ${n}`);
      // The nested notification returns at once. The keys are compared again after this run has
      // returned its clean-up, so "end 1" precedes "run 2".
      if (n === 1) store.setState({ n: 2 });
      return () => log.push(`end ${n}`);
    },
  );
  // `other` is not among the keys, so this change logs nothing.
  store.setState({ other: 1 });
  store.setState({ n: 1 });
  end();
  store.setState({ n: 3 });
  expect(log).toEqual(['run 0', 'end 0', 'run 1', 'end 1', 'run 2', 'end 2']);
});
