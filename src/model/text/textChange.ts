/** A change of a text: `inserted` has replaced everything from `start` to `end`. */
export interface TextChange {
  start: number;
  end: number;
  inserted: string;
}

/**
 * Compares a text before and after a change. `cursor` is the place of the cursor after the change. It tells which
 * of several equal letters was typed or deleted.
 */
export function changeBetween(before: string, after: string, cursor = after.length): TextChange {
  const behindCursor = after.slice(cursor);
  const shorter = Math.min(before.length, after.length);
  let head = 0;
  let tail = before.endsWith(behindCursor) ? behindCursor.length : 0;
  while (head + tail < shorter && before[head] === after[head]) head += 1;
  while (head + tail < shorter && before.at(-1 - tail) === after.at(-1 - tail)) tail += 1;
  return {
    start: head,
    end: before.length - tail,
    inserted: after.slice(head, after.length - tail),
  };
}

/** Where a place of the text is after the change. Text that was inserted at this very place is now in front of it. */
export function movePlace(place: number, { start, end, inserted }: TextChange): number {
  if (place >= end) return place + inserted.length - (end - start);
  return place <= start ? place : start + inserted.length;
}
