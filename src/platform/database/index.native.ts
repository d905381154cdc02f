import { deleteDatabaseAsync, openDatabaseAsync } from 'expo-sqlite';
import { createDatabase } from './createDatabase';
import { createExpoDriver } from './expoDriver';
import type { Database, OnHolding } from './types';

/** Opens a file of the app's database directory, on a connection of its own. */
export async function openDatabase(name: string, onHolding?: OnHolding): Promise<Database> {
  const connection = await openDatabaseAsync(name, { useNewConnection: true });
  return createDatabase(createExpoDriver(connection), onHolding);
}

/** The file must be closed. */
export const deleteDatabase = (name: string): Promise<void> => deleteDatabaseAsync(name);

/** A phone runs an app only once, so its files are always free. */
export const claimDatabaseFiles = async (): Promise<void> => {};
