import { listOf, type Reader } from '@/model/read/fields';
import { isRecord } from '@/model/value/isRecord';

/** `dropped`: how many records of the answer could not be read and are missing from this list. */
export type ReadList<Item> = Item[] & { dropped?: number };

export class UnreadableAnswer extends Error {
  constructor(
    member: string,
    /** True when the answer lacks the member, false when something unreadable stands in its place. */
    readonly isAbsent: boolean,
  ) {
    super(`The answer has no readable "${member}"`);
  }
}

/** Gives one member of an answer. Throws when it is missing or unreadable. */
export function readMember<Value>(answer: unknown, name: string, reader: Reader<Value>): Value {
  const value = isRecord(answer) ? reader(answer[name]) : undefined;
  if (value === undefined)
    throw new UnreadableAnswer(name, isRecord(answer) && answer[name] == null);
  return value;
}

/**
 * Gives the readable records of an answer's list. Throws when there is no list, which must not look like
 * an empty one.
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
 * How many records the service has sent, with the unreadable ones. This number tells whether a page is
 * full.
 */
export const listedCount = (list: ReadList<unknown>): number => list.length + (list.dropped ?? 0);

/**
 * When records of `list` were unreadable, adds those of `held` that it lacks: they may be the unreadable
 * ones.
 */
export function keepingHeld<Item extends { id: string }>(
  list: ReadList<Item>,
  held: readonly Item[],
): Item[] {
  if (!list.dropped) return list;
  const listed = new Set(list.map(({ id }) => id));
  return [...list, ...held.filter(({ id }) => !listed.has(id))];
}
