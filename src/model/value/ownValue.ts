/**
 * Use this for a key that comes from the service or a machine. `table[key]` would also find inherited
 * members such as "constructor".
 */
export const ownValue = <Value>(
  table: Readonly<Record<string, Value>>,
  key: string,
): Value | undefined => (Object.hasOwn(table, key) ? table[key] : undefined);
