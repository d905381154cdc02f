/**
 * Returns `table[key]`, but no inherited member such as "constructor". Use this for a key that comes from the
 * service or a machine.
 */
export const ownValue = <Value>(
  table: Readonly<Record<string, Value>>,
  key: string,
): Value | undefined => (Object.hasOwn(table, key) ? table[key] : undefined);
