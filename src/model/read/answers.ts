import { listOf, type Reader } from '@/model/read/fields';
import { isRecord } from '@/model/value/isRecord';

/** `dropped`: so many more records were listed, and nobody knows which they are. */
export type ReadList<Item> = Item[] & { dropped?: number };

export class UnreadableAnswer extends Error {
  constructor(
    member: string,
    /** The answer leaves the member out, as against holding something else in its place. */
    readonly isAbsent: boolean,
  ) {
    super(`The answer has no readable "${member}"`);
  }
}

/** One member of an answer. Without it the call has failed. */
export function readMember<Value>(answer: unknown, name: string, reader: Reader<Value>): Value {
  const value = isRecord(answer) ? reader(answer[name]) : undefined;
  if (value === undefined)
    throw new UnreadableAnswer(name, isRecord(answer) && answer[name] == null);
  return value;
}

/** The records of an answer's list. What is no list is a failure, never an empty list. */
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

/** How many records the service has sent: this, not what was kept, tells whether a page is full. */
export const listedCount = (list: ReadList<unknown>): number => list.length + (list.dropped ?? 0);

/** Any held record may be the one that was dropped, so such a list removes none of them. */
export function keepingHeld<Item extends { id: string }>(
  list: ReadList<Item>,
  held: readonly Item[],
): Item[] {
  if (!list.dropped) return list;
  const listed = new Set(list.map(({ id }) => id));
  return [...list, ...held.filter(({ id }) => !listed.has(id))];
}
