import { changedRows, FORGET_ROWS, watchRows } from './changedRows';
import { isDiskFailure } from './failures';
import type { DatabaseDriver, OnHolding, SqlValue } from './types';

type Change = () => Promise<unknown>;

const IS_READING = /^\s*(SELECT|PRAGMA)\b/i;
/** Neither pages nor the notes for a rollback may have to leave the memory. */
const OPEN = 'PRAGMA cache_spill = OFF; BEGIN IMMEDIATE';
/** An agent that writes changes the same few rows thousands of times. */
const MANY = 200;

/**
 * The transactions of one connection, which go on when the disk takes nothing more.
 *
 *     saving ── a change can't be written ──▶ holding: one transaction stays open, with it in memory
 *     holding ── that transaction can be ended ──▶ saving
 *
 * SQLite forgets a transaction whose end has failed. So the changes are kept as statements too, and
 * are made again in the next one. Once there are many, the rows that they have changed take their place.
 */
export function holdChanges(driver: DatabaseDriver, onHolding: OnHolding) {
  /** Those of the transaction that stays open; null while the disk takes everything. */
  let held: Change[] | null = null;
  /** Those of the caller's transaction, which lies inside the other while that is open. */
  let inner: Change[] | null = null;

  /** Whether the disk has given nothing back since SQLite dropped that transaction. */
  let isLost = false;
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

  /** Rows can't stand for a change of the tables themselves. */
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
      // After some failures, a full disk for one, SQLite has rolled back by itself.
      if (!held) await driver.exec('ROLLBACK').catch(() => {});
      else if (!isLost) await driver.exec('ROLLBACK TO change; RELEASE change').catch(reopen);
    },

    /** Writes what is held. Fails, and goes on holding it, while the disk does not take it. */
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
      await driver.exec(FORGET_ROWS).catch(() => {});
      onHolding(null);
    },
    close: () => driver.close(),
  };
}

export type HeldChanges = ReturnType<typeof holdChanges>;
