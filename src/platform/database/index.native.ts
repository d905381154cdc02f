import { deleteDatabaseAsync, openDatabaseAsync } from 'expo-sqlite';
import { createDatabase } from './createDatabase';
import { createExpoDriver } from './expoDriver';
import type { Database, OnHolding } from './types';

/** Opens a file in the app's database directory. Each call makes a connection of its own. */
export async function openDatabase(name: string, onHolding?: OnHolding): Promise<Database> {
  const connection = await openDatabaseAsync(name, { useNewConnection: true });
  return createDatabase(createExpoDriver(connection), onHolding);
}

/** Deletes a database file, which must be closed. */
export const deleteDatabase = (name: string): Promise<void> => deleteDatabaseAsync(name);

/** Nothing to do: a phone runs only one copy of the app, so its files are always free. */
export const claimDatabaseFiles = async (): Promise<void> => {};
