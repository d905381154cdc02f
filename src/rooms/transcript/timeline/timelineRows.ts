import type { RoomMessage } from '@/model/room/room';

/** The rows from `from` up to, not including, `to`. */
export interface RowSpan {
  from: number;
  to: number;
}

type HeightOf = (index: number) => number;

/** Estimates the height of a row that has not been drawn yet. */
export function estimateRoomMessageHeight({ text, attachments }: RoomMessage): number {
  const height = 70 + 24 * Math.ceil(text.length / 38) + 180 * attachments.length;
  return Math.max(90, Math.min(height, 1800));
}

/**
 * The height of each row: measured, or estimated until it has been drawn. The estimates are
 * corrected once, after the first rows were measured. Later corrections would move the rows for a
 * reader who jumps far back and returns.
 */
export class RowHeights {
  private readonly measured = new Map<string, number>();
  /** By which factor the estimates have to be corrected. Null until this is known. */
  private scale: number | null = null;
  /** The total heights of the first drawn rows: as estimated, and as measured. */
  private estimated = 0;
  private actual = 0;

  of(message: RoomMessage): number {
    return this.measured.get(message.id) ?? (this.scale ?? 1) * estimateRoomMessageHeight(message);
  }

  measure(message: RoomMessage, height: number): void {
    if (this.scale === null) {
      this.estimated += estimateRoomMessageHeight(message);
      this.actual += height;
    }
    this.measured.set(message.id, height);
  }

  /** Call this after the first rows have been measured. */
  correctEstimates(): void {
    if (this.actual > 0) this.scale ??= this.actual / this.estimated;
  }
}

export function heightBetween(heightOf: HeightOf, { from, to }: RowSpan): number {
  let height = 0;
  for (let index = from; index < to; index++) height += heightOf(index);
  return height;
}

/**
 * Returns the rows between two positions, which are measured from the top of the first row. Always
 * contains at least one row.
 */
export function rowsWithin(
  heightOf: HeightOf,
  count: number,
  { top, bottom }: { top: number; bottom: number },
): RowSpan {
  let from = 0;
  let y = 0;
  while (from < count - 1 && y + heightOf(from) <= top) y += heightOf(from++);
  let to = from;
  while (to < count && (to === from || y < bottom)) y += heightOf(to++);
  return { from, to };
}

/**
 * Adds a single row to a span of rows. If the span already contains the row, returns only the span,
 * otherwise both in their order on the screen.
 */
export function withSingleRow(span: RowSpan, row: number | undefined): [RowSpan, RowSpan?] {
  if (row === undefined || (row >= span.from && row < span.to)) return [span];
  const single = { from: row, to: row + 1 };
  return row < span.from ? [single, span] : [span, single];
}

/** As many of the last rows as are needed to fill a height. */
export function rowsFromEnd(heightOf: HeightOf, count: number, height: number): RowSpan {
  let from = count;
  for (let y = 0; from > 0 && y < height; ) y += heightOf(--from);
  return { from, to: count };
}
