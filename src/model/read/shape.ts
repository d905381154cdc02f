import { isRecord } from '@/model/isRecord';
import type { Reader } from '@/model/read/fields';

/**
 * Takes a record whole or not at all: where `record` gives a wrong field its default, here the
 * named ones must be right, and all others pass untouched. For answers that prove that something
 * has happened.
 */
export const shaped =
  <Value>(fields: { [Name in keyof Value]?: Reader<unknown> }): Reader<Value> =>
  (value) =>
    isRecord(value) &&
    Object.entries<Reader<unknown> | undefined>(fields).every(
      ([name, reader]) => reader?.(value[name]) !== undefined,
    )
      ? (value as Value)
      : undefined;

/** One item that cannot be read spoils the list. */
export const allOf =
  <Item>(reader: Reader<Item>): Reader<Item[]> =>
  (value) =>
    Array.isArray(value) && value.every((item) => reader(item) !== undefined) ? value : undefined;
