import { rmSync } from 'node:fs';
import Sqlite from 'better-sqlite3';
import type { PhonePlatform } from '../../phone';
import type { Disk } from '../disk';
import { bytesOf, type Foreign, Misuse, Opaque } from '../realm';
import type { Parts } from './expoModules';

const WRITES_NOTHING = /^\s*(SELECT|PRAGMA|BEGIN|ROLLBACK)\b/i;

/** The API of the phone's SQLite library, with Node's SQLite. */
export function sqlite(platform: PhonePlatform, disk: Pick<Disk, 'databases' | 'isFull'>) {
  const open = new Set<Sqlite.Database>();
  let statements = 0;

  /**
   * Throws if the statement needs space and the disk is full. SQLite keeps the changes of a transaction in
   * memory, so only the COMMIT at its end needs space.
   */
  function needSpace(file: Sqlite.Database, source: string) {
    const isEnd = /^\s*COMMIT\b/i.test(source);
    if (!disk.isFull || (file.inTransaction && !isEnd) || WRITES_NOTHING.test(source)) return;
    if (file.inTransaction) file.exec('ROLLBACK');
    throw new Error('Error code 13: database or disk is full');
  }

  function bound(value: Foreign) {
    if (platform === 'ios' && typeof value === 'string' && value.includes('\0')) {
      throw new Misuse('An iPhone stores a text only up to its first NUL.');
    }
    // Whole numbers are passed as `BigInt`, because this library stores all other numbers as fractions.
    return Number.isSafeInteger(value) ? BigInt(value) : value;
  }

  class NativeDatabase extends Opaque {
    readonly file: Sqlite.Database;
    constructor(path: string, _options: Foreign, serialized?: Foreign) {
      super();
      if (serialized) throw new Misuse('This phone opens no database from memory yet.');
      // Unlike this library's usual mode, the phone's library allows the setting `writable_schema`.
      this.file = new Sqlite(path).unsafeMode();
      open.add(this.file);
    }
    initAsync() {}
    initSync() {}
    isInTransactionAsync() {
      return this.file.inTransaction;
    }
    isInTransactionSync() {
      return this.file.inTransaction;
    }
    execAsync(source: string) {
      this.execSync(source);
    }
    execSync(source: string) {
      needSpace(this.file, source);
      this.file.exec(source);
    }
    prepareAsync(statement: NativeStatement, source: string) {
      statement.prepare(this.file, source);
    }
    prepareSync(statement: NativeStatement, source: string) {
      statement.prepare(this.file, source);
    }
    closeAsync() {
      open.delete(this.file);
      this.file.close();
    }
    closeSync() {
      this.closeAsync();
    }
  }

  class NativeStatement extends Opaque {
    #statement?: Sqlite.Statement<unknown[], unknown[]>;
    #counts?: Sqlite.Statement<[], { changes: number; lastInsertRowId: number }>;
    /** The rows that the app has not read yet. */
    #rows: unknown[][] = [];

    prepare(file: Sqlite.Database, source: string) {
      this.#statement = file.prepare(source);
      this.#counts = file.prepare('SELECT changes() changes, last_insert_rowid() lastInsertRowId');
    }
    get #ready() {
      if (!this.#statement || !this.#counts) throw new Error('Access to closed resource');
      return { statement: this.#statement, counts: this.#counts };
    }
    /** Binds the values and reads the first row. */
    runSync(_database: NativeDatabase, values: Foreign, blobs: Foreign, asList: boolean) {
      const { statement, counts } = this.#ready;
      needSpace(statement.database, statement.source);
      statements += 1;
      const all = new Map<string, unknown>([
        ...Object.entries(values).map(([key, value]) => [key, bound(value)] as const),
        ...Object.entries(blobs).map(([key, value]) => [key, bytesOf(value)] as const),
      ]);
      const parameters = asList
        ? [...all.keys()].map((_, index) => all.get(`${index}`))
        : // A parameter's name contains its prefix: "$id", ":id" or "@id".
          [Object.fromEntries([...all].map(([key, value]) => [key.slice(1), value]))];
      if (statement.reader) this.#rows = statement.raw(true).all(...parameters);
      else {
        statement.run(...parameters);
        this.#rows = [];
      }
      return { ...counts.get(), firstRowValues: this.#rows.shift() ?? [] };
    }
    stepSync(_database: NativeDatabase) {
      return this.#rows.shift() ?? null;
    }
    getAllSync(_database: NativeDatabase) {
      return this.#rows.splice(0);
    }
    resetSync(_database: NativeDatabase) {
      this.#rows = [];
    }
    getColumnNamesSync() {
      const { statement } = this.#ready;
      return statement.reader ? statement.columns().map(({ name }) => name) : [];
    }
    finalizeSync(_database: NativeDatabase) {
      this.#statement = undefined;
    }
    runAsync(database: NativeDatabase, values: Foreign, blobs: Foreign, asList: boolean) {
      return this.runSync(database, values, blobs, asList);
    }
    stepAsync(database: NativeDatabase) {
      return this.stepSync(database);
    }
    getAllAsync(database: NativeDatabase) {
      return this.getAllSync(database);
    }
    resetAsync(database: NativeDatabase) {
      this.resetSync(database);
    }
    getColumnNamesAsync() {
      return this.getColumnNamesSync();
    }
    finalizeAsync(database: NativeDatabase) {
      this.finalizeSync(database);
    }
  }

  const parts: Parts = {
    NativeDatabase,
    NativeStatement,
    defaultDatabaseDirectory: disk.databases,
    bundledExtensions: {},
    ensureDatabasePathExistsAsync() {},
    ensureDatabasePathExistsSync() {},
    deleteDatabaseAsync(path: string) {
      if ([...open].some(({ name }) => name === path)) {
        throw new Error(`Unable to delete database ${path} that is currently open`);
      }
      rmSync(path);
    },
  };
  return {
    parts,
    /** The number of statements so far. */
    statements: () => statements,
    end() {
      for (const file of open) file.close();
      open.clear();
    },
  };
}
