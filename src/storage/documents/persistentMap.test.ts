import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import * as keyValue from '@/platform/keyValue';
import { savingTrouble } from '@/storage/database/unsaved';
import { persistentMap } from '@/storage/documents/persistentMap';

vi.mock('@/platform/keyValue', { spy: true });

type Counts = Record<string, number>;

const KEY = 'test:counts';
const createMap = () =>
  persistentMap<Counts>({ key: KEY, parse: (stored) => ({ ...stored }) as Counts });
const stored = async () => JSON.parse((await keyValue.getItem(KEY)) ?? 'null');

beforeEach(() => keyValue.clear());
afterEach(() => {
  vi.resetAllMocks();
  vi.useRealTimers();
});

describe('a document that cannot be read', () => {
  beforeEach(() => vi.useFakeTimers());

  test('is read again later, and then gets the changes that were made in the meantime', async () => {
    await keyValue.setItem(KEY, '{"kept":1,"removed":1}');
    vi.mocked(keyValue.getItem).mockRejectedValueOnce(new Error('locked'));
    const map = createMap();
    const hydration = map.hydrate();
    map.update(({ removed: _, ...others }) => ({ ...others, added: 2 }));
    await vi.runAllTimersAsync();
    await hydration;
    await map.flush();
    expect(map.get()).toEqual({ kept: 1, added: 2 });
    expect(await stored()).toEqual({ kept: 1, added: 2 });
  });

  test('is never overwritten, and delays the start only for a moment', async () => {
    await keyValue.setItem(KEY, '{"kept":1}');
    vi.mocked(keyValue.getItem).mockRejectedValue(new Error('locked'));
    const map = createMap();
    const hydration = map.hydrate();
    await vi.advanceTimersByTimeAsync(1000);
    await hydration;
    map.update((counts) => ({ ...counts, added: 2 }));
    await expect(map.flush()).rejects.toThrow('locked');

    vi.mocked(keyValue.getItem).mockReset();
    expect(await stored()).toEqual({ kept: 1 });
    await vi.advanceTimersByTimeAsync(10_000);
    expect(map.get()).toEqual({ kept: 1, added: 2 });
    await map.flush();
    expect(await stored()).toEqual({ kept: 1, added: 2 });
  });
});

test.each(['[1]', 'no json', '"text"', ''])('%j counts as an empty document', async (text) => {
  await keyValue.setItem(KEY, text);
  const map = createMap();
  await map.hydrate();
  expect(map.get()).toEqual({});
});

test('the latest document is stored, even after a failed write', async () => {
  const map = createMap();
  const listener = vi.fn();
  map.subscribe(listener);
  vi.mocked(keyValue.setItems).mockRejectedValueOnce(new Error('full'));
  map.update(() => ({ a: 1 }));
  await expect(map.flush()).rejects.toThrow('full');
  for (let b = 0; b <= 5; b += 1) map.update((counts) => ({ ...counts, b }));
  map.update((counts) => counts);
  await map.flush();
  expect(await stored()).toEqual({ a: 1, b: 5 });
  // One call for each of the seven changes, and one when the stored document was read.
  expect(listener).toHaveBeenCalledTimes(8);
});

test('a change that the disk refuses stays in memory, is reported, and is written later', async () => {
  vi.useFakeTimers();
  const map = createMap();
  await map.hydrate();
  vi.mocked(keyValue.setItems).mockRejectedValue(new DOMException('full', 'QuotaExceededError'));
  map.update(() => ({ typed: 1 }));
  await vi.advanceTimersByTimeAsync(60_000);
  expect([map.get(), savingTrouble.getState()]).toEqual([{ typed: 1 }, { cannotSave: true }]);
  vi.mocked(keyValue.setItems).mockReset();
  await vi.advanceTimersByTimeAsync(30_000);
  expect([await stored(), savingTrouble.getState()]).toEqual([{ typed: 1 }, { cannotSave: false }]);
});

test('clearing empties the stored document, even if it was not read yet', async () => {
  await keyValue.setItem(KEY, '{"old":1}');
  const map = createMap();
  const hydration = map.hydrate();
  await map.clear();
  await hydration;
  expect(map.get()).toEqual({});
  expect(await stored()).toEqual({});
});
