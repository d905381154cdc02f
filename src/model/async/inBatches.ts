import { keyedQueue } from '@/model/async/keyedQueue';

/**
 * For work that costs as much for many items as for one. The first item is processed at once. All items
 * that come during a run are processed together in the next run. With `keyOf`, only items with the same key
 * share a run. Each call returns the result of the run that processed its item.
 */
export function inBatches<Item, Result>(
  run: (items: Item[]) => Promise<Result>,
  keyOf: (item: Item) => unknown = () => undefined,
): (item: Item) => Promise<Result> {
  const runs = keyedQueue<unknown>();
  /** For each key, the run that has not begun yet. */
  const waiting = new Map<unknown, { items: Item[]; result: Promise<Result> }>();
  return (item) => {
    const key = keyOf(item);
    const next = waiting.get(key);
    if (next) {
      next.items.push(item);
      return next.result;
    }
    const items = [item];
    const result = runs.run(key, () => {
      waiting.delete(key);
      return run(items);
    });
    waiting.set(key, { items, result });
    return result;
  };
}
