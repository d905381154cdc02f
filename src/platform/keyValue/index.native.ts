import { Storage } from 'expo-sqlite/kv-store';
import type { KeyValueStore } from './types';

export const keyValue: KeyValueStore & { clear(): Promise<void> } = {
  getItem: (key) => Storage.getItemAsync(key),
  setItem: (key, value) => Storage.setItemAsync(key, value),
  removeItem: async (key) => void (await Storage.removeItemAsync(key)),
  clear: async () => void (await Storage.clearAsync()),
};

export const { getItem, setItem, removeItem, clear } = keyValue;
