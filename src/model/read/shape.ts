import type { Reader } from '@/model/read/fields';
import { isRecord } from '@/model/value/isRecord';

/**
 * Where a reader gives a wrong field its default, the fields named here must be right, or there is
 * no record. For answers that prove that something has happened.
 */
export const strictly =
  <Value>(
    reader: Reader<Value>,
    needs: { [Name in keyof Value]?: Reader<unknown> },
  ): Reader<Value> =>
  (value) =>
    isRecord(value) &&
    Object.entries<Reader<unknown> | undefined>(needs).every(
      ([name, need]) => need?.(value[name]) !== undefined,
    )
      ? reader(value)
      : undefined;

/** One item that cannot be read spoils the list. */
export const allOf =
  <Item>(reader: Reader<Item>): Reader<Item[]> =>
  (value) => {
    const items = Array.isArray(value) ? value.map(reader) : [undefined];
    return items.every((item) => item !== undefined) ? (items as Item[]) : undefined;
  };

/** The one member of an answer that is asked for. */
export const memberOf =
  <Value>(name: string, reader: Reader<Value>): Reader<Value> =>
  (value) =>
    isRecord(value) ? reader(value[name]) : undefined;
