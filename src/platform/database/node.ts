import { rmSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { createDatabase } from './createDatabase';
import {
  type Database,
  type DatabaseDriver,
  MEMORY_DATABASE,
  type OnHolding,
  type SqlValue,
} from './types';

/**
 * The databases in memory. Like a file, each keeps its content after `close`. The databases are stored in
 * `globalThis`, so that they also stay when a test loads this module again.
 */
const registry = globalThis as { memoryDatabases?: Map<string, MemoryDatabase> };
registry.memoryDatabases ??= new Map();
const memoryDatabases = registry.memoryDatabases;

interface MemoryDatabase {
  connection: Sqlite.Database;
  /** How often the database was opened. Only the connection that was opened last works. */
  opening: number;
}

function openMemory(name: string): { connection: () => Sqlite.Database; close: () => void } {
  const database = memoryDatabases.get(name) ?? { connection: new Sqlite(':memory:'), opening: 0 };
  memoryDatabases.set(name, database);
  if (database.connection.inTransaction) database.connection.exec('ROLLBACK');
  database.opening += 1;
  const { opening } = database;
  return {
    connection: () => {
      if (database.opening !== opening) throw new Error('The database is closed.');
      return database.connection;
    },
    // The next opening gets another number, so after this no connection works.
    close: () => {
      if (database.opening === opening) database.opening += 1;
    },
  };
}

function openFile(path: string): { connection: () => Sqlite.Database; close: () => void } {
  const connection = new Sqlite(path);
  return { connection: () => connection, close: () => connection.close() };
}

/**
 * For Node. Opens a file in the directory `DATABASE_DIRECTORY` or, without that variable, a database in
 * memory.
 */
export async function openDatabase(name: string, onHolding?: OnHolding): Promise<Database> {
  const directory = process.env.DATABASE_DIRECTORY;
  const path = name === MEMORY_DATABASE ? name : directory && join(directory, name);
  const { connection, close } = path ? openFile(path) : openMemory(name);
  return createDatabase(createNodeDriver(connection, close), onHolding);
}

export async function deleteDatabase(name: string): Promise<void> {
  const directory = process.env.DATABASE_DIRECTORY;
  if (directory) rmSync(join(directory, name));
  else memoryDatabases.delete(name);
}

export function createNodeDriver(
  connection: () => Sqlite.Database,
  close: () => void,
): DatabaseDriver {
  return {
    exec: async (script) => void connection().exec(script),
    run: async (sql, parameters) =>
      connection()
        .prepare(sql)
        .run(...parameters).changes,
    all: async <Row>(sql: string, parameters: readonly SqlValue[]) =>
      connection()
        .prepare(sql)
        .all(...parameters) as Row[],
    close: async () => close(),
  };
}

export const claimDatabaseFiles = async (): Promise<void> => {};
