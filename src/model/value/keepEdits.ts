import { deepEqual } from '@/model/value/deepEqual';

/**
 * Returns the newer values, except for fields that a person has edited: those are taken from `edited`.
 * `before` are the values before the edits.
 */
export function keepEdits<Values extends object>(
  newer: Values,
  edited: Values,
  before: Values,
): Values {
  const names = Object.keys(edited) as (keyof Values)[];
  const kept = names.filter((name) => !deepEqual(edited[name], before[name]));
  return { ...newer, ...Object.fromEntries(kept.map((name) => [name, edited[name]])) };
}
