import { listOf, type Reader } from '@/model/read/fields';
import { isRecord } from '@/model/value/isRecord';

/** `dropped`: how many records of the answer were unreadable and are therefore not in this list. */
export type ReadList<Item> = Item[] & { dropped?: number };

export class UnreadableAnswer extends Error {
  constructor(
    member: string,
    /** True if the answer does not have the member, false if its value is unreadable. */
    readonly isAbsent: boolean,
  ) {
    super(`The answer has no readable "${member}"`);
  }
}

/** Returns one member of an answer. Throws if the member is missing or unreadable. */
export function readMember<Value>(answer: unknown, name: string, reader: Reader<Value>): Value {
  const value = isRecord(answer) ? reader(answer[name]) : undefined;
  if (value === undefined)
    throw new UnreadableAnswer(name, isRecord(answer) && answer[name] == null);
  return value;
}

/**
 * Returns the readable records of a list in an answer. Throws if the answer has no list: that must not look
 * like an empty list.
 */
export function readList<Item>(
  answer: unknown,
  name: string,
  reader: Reader<Item>,
): ReadList<Item> {
  const listed = readMember(answer, name, (value) => (Array.isArray(value) ? value : undefined));
  const items = listOf(reader)(listed) ?? [];
  const dropped = listed.length - items.length;
  if (dropped === 0) return items;
  console.warn(`[read] dropped ${dropped} of ${listed.length} ${name}`);
  return Object.assign(items, { dropped });
}

/**
 * How many records the service has sent, including the unreadable ones. Compare this number with the page
 * size to find out whether there may be another page.
 */
export const listedCount = (list: ReadList<unknown>): number => list.length + (list.dropped ?? 0);

/**
 * Whether a list lacks a record. False if the list has records that could not be parsed: the record may be among
 * them.
 */
export const lacks = (list: ReadList<{ id: string }>, id: string): boolean =>
  !list.dropped && !list.some((item) => item.id === id);

/**
 * If records of `list` were unreadable, adds the `known` records that are missing in it, since they may be
 * the unreadable ones.
 */
export function withKnownRecords<Item extends { id: string }>(
  list: ReadList<Item>,
  known: readonly Item[],
): Item[] {
  if (!list.dropped) return list;
  const listed = new Set(list.map(({ id }) => id));
  return [...list, ...known.filter(({ id }) => !listed.has(id))];
}
