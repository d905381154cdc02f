import type { KeyValueStore } from './types';

/** Node has no local storage, so there the values are kept in memory. */
const memory = new Map<string, string>();
const inMemory: Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'clear'> = {
  getItem: (key) => memory.get(key) ?? null,
  setItem: (key, value) => void memory.set(key, value),
  removeItem: (key) => void memory.delete(key),
  clear: () => memory.clear(),
};
const storage = typeof window === 'undefined' ? inMemory : window.localStorage;

export const keyValue: KeyValueStore & { clear(): Promise<void> } = {
  getItem: async (key) => storage.getItem(key),
  setItem: async (key, value) => storage.setItem(key, value),
  removeItem: async (key) => storage.removeItem(key),
  clear: async () => storage.clear(),
};

export const { getItem, setItem, removeItem, clear } = keyValue;

/** Nothing to do: a browser removes old values by itself. */
export const eraseOldValues = async (): Promise<void> => {};
