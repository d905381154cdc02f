import { isRecord } from '@/model/value/isRecord';

/** Gives undefined for a value that is not of its kind. Never fails. */
export type Reader<Value> = (value: unknown) => Value | undefined;

const MISSING = Symbol('missing');

type Field<Value> = (value: unknown) => Value | typeof MISSING;

/** A field that the type requires takes no plain reader: it is `needed`, or has a default. */
export type Fields<Shape> = { [Name in keyof Required<Shape>]: Field<Shape[Name]> };

export const text: Reader<string> = (value) => (typeof value === 'string' ? value : undefined);

export const nonEmptyText: Reader<string> = (value) => text(value) || undefined;

export const flag: Reader<boolean> = (value) => (typeof value === 'boolean' ? value : undefined);

export const number: Reader<number> = (value) => (typeof value === 'number' ? value : undefined);

/** A whole number from 0 on; revisions too. */
export const count: Reader<number> = (value) =>
  typeof value === 'number' && Number.isSafeInteger(value) && value >= 0 ? value : undefined;

export const matching =
  (pattern: RegExp): Reader<string> =>
  (value) =>
    typeof value === 'string' && pattern.test(value) ? value : undefined;

/** ISO 8601, because the database compares times as texts. */
export const time = matching(/^\d{4}-\d\d-\d\d/);

export const oneOf =
  <const Choice>(...choices: readonly Choice[]): Reader<Choice> =>
  (value) =>
    choices.includes(value as Choice) ? (value as Choice) : undefined;

export const nullable =
  <Value>(reader: Reader<Value>): Reader<Value | null> =>
  (value) =>
    value === null ? null : reader(value);

export const orElse =
  <Value, const Default>(reader: Reader<Value>, fallback: Default) =>
  (value: unknown): Value | Default => {
    const read = reader(value);
    return read === undefined ? fallback : read;
  };

export const orNull = <Value>(reader: Reader<Value>) => orElse(reader, null);

export const textOrEmpty = orElse(text, '');

/** The empty time counts as older than any other. */
export const timeOrEmpty = orElse(time, '');

/** Without this field there is no record. */
export const needed = <Value>(reader: Reader<Value>): Field<Value> => orElse(reader, MISSING);

export const id = needed(nonEmptyText);

/** Leaves out the items that cannot be read. */
export const listOf =
  <Item>(reader: Reader<Item>): Reader<Item[]> =>
  (value) =>
    Array.isArray(value) ? value.map(reader).filter((item) => item !== undefined) : undefined;

/** Leaves out what repeats an earlier item: screens tell their rows apart by the same key. */
export const distinct =
  <Item>(list: Reader<Item[]>, keyOf: (item: Item) => string): Reader<Item[]> =>
  (value) => {
    const seen = new Set<string>();
    return list(value)?.filter((item) => {
      const key = keyOf(item);
      return !seen.has(key) && seen.add(key);
    });
  };

export const listOrEmpty = <Item>(reader: Reader<Item>) => {
  const readItems = listOf(reader);
  return (value: unknown): Item[] => readItems(value) ?? [];
};

/** Two records may have the same plain value, since nobody can change it in one of them. */
const isPlain = (value: unknown): boolean => typeof value !== 'object' || value === null;

/**
 * Reads a record from its values alone, in the order of `names`. Most values of a long table are the same
 * as in the row before, so only those that differ are read. The loop has a counter: a phone's engine takes
 * twice as long with a callback or an iterator.
 */
export function row<Shape>(
  names: readonly (keyof Shape & string)[],
  fields: Fields<Shape>,
): (values: readonly unknown[]) => Shape | undefined {
  /** The values of the row before, and what was read from them. */
  const before = names.map((): unknown => MISSING);
  let read: Record<string, unknown> = {};
  return (values) => {
    let isWhole = true;
    let isAlike = true;
    for (let index = 0; index < names.length; index += 1) {
      const value = values[index];
      if (value === before[index]) continue;
      const name = names[index] as keyof Shape & string;
      const member = fields[name](value);
      const isKept = member !== MISSING && isPlain(value) && isPlain(member);
      before[index] = isKept ? value : MISSING;
      isWhole &&= member !== MISSING;
      isAlike &&= member !== undefined && name in read;
      read[name] = member;
    }
    if (!isAlike) {
      const present = names.filter((name) => read[name] !== undefined);
      read = Object.fromEntries(present.map((name) => [name, read[name]]));
    }
    return isWhole ? ({ ...read } as Shape) : undefined;
  };
}

/** Has only the fields that are named here; an optional one of the wrong kind is absent. */
export function record<Shape>(fields: Fields<Shape>): Reader<Shape> {
  const names = Object.keys(fields) as (keyof Shape & string)[];
  const readRow = row(names, fields);
  return (value) =>
    isRecord(value) ? readRow(names.map((name): unknown => value[name])) : undefined;
}

/** For a record that needs none of its fields. */
export function recordOrEmpty<Shape>(
  fields: { [Name in keyof Required<Shape>]: (value: unknown) => Shape[Name] },
): (value: unknown) => Shape {
  const readRecord = record<Shape>(fields);
  return (value) => readRecord(isRecord(value) ? value : {}) as Shape;
}
