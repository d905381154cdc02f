import { openDatabaseAsync } from 'expo-sqlite';
import { Storage } from 'expo-sqlite/kv-store';
import type { KeyValueStore } from './types';

export const keyValue: KeyValueStore & { clear(): Promise<void> } = {
  getItem: (key) => Storage.getItemAsync(key),
  setItem: (key, value) => Storage.setItemAsync(key, value),
  removeItem: async (key) => void (await Storage.removeItemAsync(key)),
  clear: async () => void (await Storage.clearAsync()),
};

export const { getItem, setItem, removeItem, clear } = keyValue;

/**
 * Removes the text of old values from the store's file. SQLite leaves this text in the file when a value is
 * changed or deleted.
 */
export async function eraseOldValues(): Promise<void> {
  const file = await openDatabaseAsync('ExpoSQLiteStorage', { useNewConnection: true });
  // Waits up to five seconds, because the store may be writing on its own connection.
  await file.execAsync('PRAGMA busy_timeout = 5000; VACUUM').finally(() => file.closeAsync());
}
