import { deepEqual } from '@/model/value/deepEqual';

/** Whether the record already has all values of the change. */
export function hasValues(record: object, change: object): boolean {
  const current = record as Record<string, unknown>;
  return Object.entries(change).every(([name, value]) => deepEqual(current[name], value));
}
