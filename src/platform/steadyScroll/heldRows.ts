import type { ScrollPosition } from './types';

/** After the end has moved on, a wheel may lead to where it was for so long, on a busy machine. */
const SEEN_MS = 500;

/** Keeps the rows of a scrolled element where the reader sees them. */
export class HeldRows {
  /** The rows in sight, with their distance from the top of the view. */
  private seen: { row: Element; top: number }[] = [];
  private scrollTop = 0;
  /** The reader has scrolled so far, and the event is still on its way. */
  private readerMoved = 0;
  /** The view is on its way to the end by itself. */
  private glides = false;
  /** How far the view could be scrolled, and until when. */
  private ends: { top: number; until: number }[] = [];

  constructor(
    private readonly view: HTMLElement,
    private readonly rows: () => readonly Element[],
    /** The distance from the end at which to open; null once there was enough to scroll. */
    private wanted: number | null,
  ) {}

  position(): ScrollPosition {
    const { scrollTop, clientHeight: viewHeight } = this.view;
    return { fromEnd: Math.max(0, this.topAt(0) - scrollTop), fromStart: scrollTop, viewHeight };
  }

  toEnd({ animated }: { animated: boolean }): void {
    this.wanted = null;
    this.glides = animated && this.position().fromEnd > 1;
    if (this.glides) this.view.scrollTo({ top: this.topAt(0), behavior: 'smooth' });
    else {
      this.moveTo(this.topAt(0));
      this.note();
    }
  }

  /** A scroll event has come. Tells whether it was the reader who scrolled. */
  scrolled(): { position: ScrollPosition; byReader: boolean } {
    const position = this.position();
    // Not every browser tells that a view has come to rest.
    if (position.fromEnd < 0.5) this.endGlide();
    if (this.glides || this.wanted !== null) return { position, byReader: false };
    const { scrollTop } = this.view;
    const moved = this.readerMoved + scrollTop - this.scrollTop;
    const byReader = Math.abs(moved) > 0.5;
    this.readerMoved = 0;
    if (byReader) this.note();
    // Whoever scrolls to the end is there, though something has come below in the same moment.
    const isAtEnd =
      moved > 0.5 && this.recentEnds().some(({ top }) => Math.abs(scrollTop - top) <= 1);
    return { position: isAtEnd ? { ...position, fromEnd: 0 } : position, byReader };
  }

  /** The view is about to be painted with another size. */
  painted(): void {
    const last = this.ends.at(-1);
    if (last) last.until = performance.now();
    this.ends = [...this.recentEnds(), { top: this.topAt(0), until: Number.POSITIVE_INFINITY }];
  }

  private recentEnds() {
    return this.ends.filter(({ until }) => until > performance.now() - SEEN_MS);
  }

  /** The view has come to rest, or the reader takes it over. */
  endGlide(): void {
    if (!this.glides) return;
    this.glides = false;
    this.note();
  }

  /** To be called after each change of the content or the view, before it is painted. */
  keep(): void {
    if (this.glides) return;
    if (this.wanted !== null) {
      this.moveTo(this.topAt(this.wanted));
      if (this.topAt(0) > 0) this.wanted = null;
      this.note();
      return;
    }
    const { scrollTop } = this.view;
    // Where there is less to scroll than before, it was the browser that moved the view.
    const moved = this.scrollTop > this.topAt(0) ? 0 : scrollTop - this.scrollTop;
    this.readerMoved += moved;
    const held = this.seen.find(({ row }) => row.isConnected);
    if (held) this.moveTo(scrollTop + this.topOf(held.row) - (held.top - moved));
    if (Math.abs(moved) > 0.5 || !held) this.note();
    else this.scrollTop = this.view.scrollTop;
  }

  private note(): void {
    this.scrollTop = this.view.scrollTop;
    const { clientHeight } = this.view;
    this.seen = [];
    for (const row of this.rows()) {
      const top = this.topOf(row);
      if (top >= clientHeight) break;
      if (top + row.getBoundingClientRect().height > 0) this.seen.push({ row, top });
    }
  }

  private topAt(fromEnd: number): number {
    return Math.max(0, this.view.scrollHeight - this.view.clientHeight - fromEnd);
  }

  private topOf(row: Element): number {
    return row.getBoundingClientRect().top - this.view.getBoundingClientRect().top;
  }

  private moveTo(top: number): void {
    // A smaller step would only cause one more scroll event.
    if (Math.abs(top - this.view.scrollTop) > 0.5) this.view.scrollTop = top;
  }
}
