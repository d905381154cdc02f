import { deepEqual } from '@/model/value/deepEqual';

/** The newer values, except for each field that was edited since `before`. */
export function keepEdits<Values extends object>(
  newer: Values,
  edited: Values,
  before: Values,
): Values {
  const names = Object.keys(edited) as (keyof Values)[];
  const kept = names.filter((name) => !deepEqual(edited[name], before[name]));
  return { ...newer, ...Object.fromEntries(kept.map((name) => [name, edited[name]])) };
}
