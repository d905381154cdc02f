export type SqlValue = string | number | null;

/** Values always travel as bound parameters; a statement's text is never built from data. */
export interface Statements {
  /** Runs a script of several statements. */
  exec(script: string): Promise<void>;
  /** Gives the number of rows changed. */
  run(sql: string, parameters?: readonly SqlValue[]): Promise<number>;
  all<Row>(sql: string, parameters?: readonly SqlValue[]): Promise<Row[]>;
  /** The first row or null. The statement itself should ask for no more than one. */
  get<Row>(sql: string, parameters?: readonly SqlValue[]): Promise<Row | null>;
}

/** One connection to one file. Everything that is asked of it runs in the order of asking. */
export interface Database extends Statements {
  /**
   * Commits when the operation completes and rolls back when it fails. The operation must use the
   * statements it is given: the database itself answers nobody until the transaction has ended. It
   * is called a second time when the database has had to leave its file meanwhile.
   */
  transaction<Result>(operation: (statements: Statements) => Promise<Result>): Promise<Result>;
  /**
   * On a full disk changes are only held in memory. This writes them, or fails and goes on holding
   * them.
   */
  save(): Promise<void>;
  close(): Promise<void>;
}

/** Hears which failure has made a database hold its changes, and null when they are written. */
export type OnHolding = (failure: unknown) => void;

/** The name of a database that has no file. */
export const MEMORY_DATABASE = ':memory:';

/** What a SQLite binding has to offer; `createDatabase` makes a `Database` of it. */
export interface DatabaseDriver {
  exec(script: string): Promise<void>;
  run(sql: string, parameters: readonly SqlValue[]): Promise<number>;
  all<Row>(sql: string, parameters: readonly SqlValue[]): Promise<Row[]>;
  close(): Promise<void>;
}

/** A browser lets only one tab have the file. It can be opened again once that tab is closed. */
export class DatabaseOpenElsewhereError extends Error {
  override name = 'DatabaseOpenElsewhereError';

  constructor() {
    super('The local database is open in another tab.');
  }
}
