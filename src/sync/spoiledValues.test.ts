import { createHash } from 'node:crypto';
import fc from 'fast-check';
import { it } from 'vitest';
import { seed } from '@/sync/testing/seed';
import { spoiledRun } from '@/sync/testing/spoiledRun';
import { type Path, SPOILED_VALUES, Spoiler } from '@/sync/testing/spoiler';

const numRuns = Number(process.env.RUNS ?? 16);

/**
 * Ids, sequences, lists and their items. Few values are of these kinds, but they cause most faults, so they
 * are picked more often.
 */
const isImportant = (path: Path) => /^(id|.*(Id|s|[sS]equence)|\d+)$/.test(path.at(-1) ?? 'id');

/**
 * A random number that depends only on the arguments. The numbers of a usual random generator would depend on
 * the order of the answers, which varies.
 */
const draw = (...names: unknown[]) =>
  createHash('sha256').update(names.join()).digest().readUInt32BE();

it('a wrong value costs at most its own record, throws nothing, and is corrected at the next start', {
  timeout: 20_000 + numRuns * 5000,
}, async () => {
  process.stdout.write(`SEED=${seed}\n`);
  const property = fc.asyncProperty(fc.noBias(fc.nat()), (salt) => {
    const spoiler = new Spoiler((kind, paths) => {
      // Without a heartbeat there is no connection, and no frame to spoil.
      if (kind === 'tick') return undefined;
      const pick = <Item>(what: string, items: Item[]) =>
        items[draw(salt, kind, what) % items.length];
      // Half of the answers and frames stay as they are. Each of the others gets one wrong value.
      const path = pick('path', pick('among', [[], [], paths, paths.filter(isImportant)]) ?? []);
      return path && { path, value: pick('value', SPOILED_VALUES) };
    });
    return spoiledRun(spoiler, salt % 2 ? 'first start' : 'later start');
  });
  await fc.assert(property, { seed, numRuns, endOnFailure: true });
});
