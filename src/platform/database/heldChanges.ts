import { changedRows, UNWATCH_ROWS, watchRows } from './changedRows';
import { isDiskFailure } from './failures';
import type { DatabaseDriver, OnHolding, SqlValue } from './types';

type Change = () => Promise<unknown>;

const IS_READING = /^\s*(SELECT|PRAGMA)\b/i;
/** With `cache_spill` off, SQLite keeps all changes in memory until the commit, so a full disk doesn't matter. */
const OPEN = 'PRAGMA cache_spill = OFF; BEGIN IMMEDIATE';
/**
 * From this number on, held statements are replaced by the rows that they have changed. These are far fewer:
 * while an agent writes, the same few rows change thousands of times.
 */
const MANY = 200;

/**
 * Runs the transactions of one connection, even while the disk is full. The changes are then _held_: they
 * stay in memory until there is space again.
 *
 *     saving ── a change can't be written ──▶ holding: a transaction stays open, in memory
 *     holding ── the open transaction can be committed ──▶ saving
 *
 * SQLite drops a transaction when its commit fails. So the changes are also kept as statements, which are
 * run again in a new transaction. Many statements are replaced by the rows that they have changed.
 */
export function holdChanges(driver: DatabaseDriver, onHolding: OnHolding) {
  /** The changes of the transaction that stays open. Null while the disk can be written. */
  let held: Change[] | null = null;
  /**
   * The changes of the caller's transaction. While changes are held, the caller's transaction is a
   * savepoint in the open transaction.
   */
  let inner: Change[] | null = null;

  /**
   * True from the moment when SQLite has dropped the open transaction until all held changes have been made
   * again.
   */
  let isLost = false;
  /** SQLite's version of the tables when the open transaction began. A change of a table changes it. */
  let schema: unknown;

  const readSchema = async () => JSON.stringify(await driver.all('PRAGMA schema_version', []));

  async function reopen(): Promise<void> {
    isLost = true;
    await driver.exec('ROLLBACK').catch(() => {});
    await driver.exec(await watchRows(driver));
    await driver.exec(OPEN);
    schema = await readSchema();
    for (const change of held ?? []) await change();
    if (inner) {
      await driver.exec('SAVEPOINT change');
      for (const change of inner) await change();
    }
    isLost = false;
  }

  async function hold(failure: unknown): Promise<void> {
    if (!held) {
      held = [];
      onHolding(failure);
    }
    await reopen();
  }

  async function attempt<Result>(work: () => Promise<Result>): Promise<Result> {
    if (isLost) await reopen();
    try {
      return await work();
    } catch (error) {
      if (!isDiskFailure(error)) throw error;
      await hold(error);
      return work();
    }
  }

  /**
   * Replaces many statements by the rows that they have changed. Does nothing if a statement has changed a
   * table itself, because rows alone could not repeat that.
   */
  async function shorten(): Promise<void> {
    if (!held || held.length < MANY || (await readSchema()) !== schema) return;
    const statements = await changedRows(driver);
    held = statements.map(
      ([sql, parameters]) =>
        () =>
          driver.run(sql, parameters),
    );
  }

  async function change<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = await attempt(work);
    (inner ?? held)?.push(work);
    return result;
  }

  return {
    exec: (script: string) => change(() => driver.exec(script)),
    run: (sql: string, parameters: readonly SqlValue[]) =>
      change(() => driver.run(sql, parameters)),
    all<Row>(sql: string, parameters: readonly SqlValue[]): Promise<Row[]> {
      const work = () => driver.all<Row>(sql, parameters);
      return IS_READING.test(sql) ? attempt(work) : change(work);
    },

    async begin(): Promise<void> {
      await attempt(() => driver.exec(held ? 'SAVEPOINT change' : 'BEGIN IMMEDIATE'));
      inner = [];
    },
    async commit(): Promise<void> {
      await attempt(() => driver.exec(held ? 'RELEASE change' : 'COMMIT'));
      held?.push(...(inner ?? []));
      inner = null;
    },
    async rollback(): Promise<void> {
      inner = null;
      // This fails if SQLite has already rolled back by itself, as it does when the disk is full.
      if (!held) await driver.exec('ROLLBACK').catch(() => {});
      else if (!isLost) await driver.exec('ROLLBACK TO change; RELEASE change').catch(reopen);
    },

    /** Writes the held changes to the disk. If this fails, they stay held and the error is thrown. */
    async save(): Promise<void> {
      if (!held) return;
      await attempt(shorten);
      try {
        await driver.exec('COMMIT');
      } catch (error) {
        await reopen();
        throw error;
      }
      held = null;
      await driver.exec(UNWATCH_ROWS).catch(() => {});
      onHolding(null);
    },
    close: () => driver.close(),
  };
}

export type HeldChanges = ReturnType<typeof holdChanges>;
