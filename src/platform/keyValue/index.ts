import type { DocumentStore } from './types';

/** Node has no local storage, so there the values are kept in memory. */
const memory = new Map<string, string>();
const inMemory: Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'clear'> = {
  getItem: (key) => memory.get(key) ?? null,
  setItem: (key, value) => void memory.set(key, value),
  removeItem: (key) => void memory.delete(key),
  clear: () => memory.clear(),
};
const storage = typeof window === 'undefined' ? inMemory : window.localStorage;

export const keyValue: DocumentStore & { clear(): Promise<void> } = {
  getItem: async (key) => storage.getItem(key),
  setItem: async (key, value) => storage.setItem(key, value),
  async setItems(values) {
    const before = [...values.keys()].map((key) => [key, storage.getItem(key)] as const);
    try {
      for (const [key, value] of values) storage.setItem(key, value);
    } catch (error) {
      // Usually the storage is full. All new values are removed first, so that there is room for the old ones.
      for (const key of values.keys()) storage.removeItem(key);
      for (const [key, value] of before) if (value !== null) storage.setItem(key, value);
      throw error;
    }
  },
  removeItem: async (key) => storage.removeItem(key),
  clear: async () => storage.clear(),
};

export const { getItem, setItem, setItems, removeItem, clear } = keyValue;

/** Nothing to do: a browser removes old values by itself. */
export const eraseOldValues = async (): Promise<void> => {};
