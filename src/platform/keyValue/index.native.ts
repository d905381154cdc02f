import { deleteDatabaseAsync, openDatabaseAsync } from 'expo-sqlite';
import { createExpoDriver } from '@/platform/database/expoDriver';
import { createValueFile } from './valueFile';

export const keyValue = createValueFile({
  open: async (name) => createExpoDriver(await openDatabaseAsync(name, { useNewConnection: true })),
  remove: deleteDatabaseAsync,
});

export const { getItem, setItem, setItems, removeItem, clear, eraseOldValues } = keyValue;
