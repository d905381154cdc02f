import type { Reader } from '@/model/read/fields';
import { isRecord } from '@/model/value/isRecord';

/**
 * Makes a reader stricter, for answers that confirm a change. If one of the fields in `needs` is
 * unreadable, the answer is unreadable, even if `reader` has a default for that field.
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

/** Reads a list. Returns undefined if one of its items is unreadable. */
export const allOf =
  <Item>(reader: Reader<Item>): Reader<Item[]> =>
  (value) => {
    // A value that is not a list is treated like a list with an unreadable item.
    const items = Array.isArray(value) ? value.map(reader) : [undefined];
    return items.every((item) => item !== undefined) ? (items as Item[]) : undefined;
  };

export const memberOf =
  <Value>(name: string, reader: Reader<Value>): Reader<Value> =>
  (value) =>
    isRecord(value) ? reader(value[name]) : undefined;
