import { openDatabaseAsync } from 'expo-sqlite';
import { createDatabase } from './createDatabase';
import { createExpoDriver } from './expoDriver';
import type { Database } from './types';

/** Opens a file of the app's database directory, on a connection of its own. */
export async function openDatabase(name: string): Promise<Database> {
  return createDatabase(
    createExpoDriver(await openDatabaseAsync(name, { useNewConnection: true })),
  );
}

/** A phone runs an app only once, so its files are always free. */
export const claimDatabaseFiles = async (): Promise<void> => {};
