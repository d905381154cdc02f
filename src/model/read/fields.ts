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

/**
 * Has only the fields that are named here; an optional one of the wrong kind is absent. Most records of
 * a list have the same ones, and copies of one object are made ten times faster than objects that grow.
 */
export function record<Shape>(fields: Fields<Shape>): Reader<Shape> {
  const named = Object.entries<Field<unknown>>(fields);
  let blank: Record<string, unknown> = {};
  return (value) => {
    if (!isRecord(value)) return undefined;
    const members: unknown[] = [];
    let isAlike = true;
    for (const [name, field] of named) {
      const member = field(value[name]);
      if (member === MISSING) return undefined;
      members.push(member);
      isAlike &&= name in blank === (member !== undefined);
    }
    if (!isAlike) {
      const present = named.filter((_, index) => members[index] !== undefined);
      blank = Object.fromEntries(present.map(([name]) => [name, null]));
    }
    const read = { ...blank };
    named.forEach(([name], index) => {
      if (members[index] !== undefined) read[name] = members[index];
    });
    return read as Shape;
  };
}

/** For a record that needs none of its fields. */
export function recordOrEmpty<Shape>(
  fields: { [Name in keyof Required<Shape>]: (value: unknown) => Shape[Name] },
): (value: unknown) => Shape {
  const readRecord = record<Shape>(fields);
  return (value) => readRecord(isRecord(value) ? value : {}) as Shape;
}
