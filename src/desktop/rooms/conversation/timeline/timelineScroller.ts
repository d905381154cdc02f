/** Where a list stands. All in pixels. */
export interface TimelinePosition {
  /** Below the view. */
  fromEnd: number;
  /** Above the view. */
  fromStart: number;
  viewHeight: number;
}

/** Nearer to the end than this, the person is reading along. */
const FOLLOWED = 120;

export const isDesktopRoomFollowingLatest = (fromEnd: number): boolean => fromEnd < FOLLOWED;

/** Of views. A longer way is not shown: every row on it would have to be drawn. */
const LONGEST_GLIDE = 3;

/**
 * Keeps a scrolled list in place while its content changes:
 *
 *     a wanted offset   holds until there is enough content to scroll to it
 *     the topmost row   holds from then on: nothing that comes, grows or goes moves what is read
 *     the end           is gone to when something has come below, and the person was near it
 */
export class TimelineScroller {
  private follows: boolean;
  private topmost: { row: Element; top: number } | null = null;
  private scrollTop = 0;
  private fromEnd = 0;
  /** On its way to the end by itself. */
  private glides = false;

  constructor(
    private readonly view: HTMLElement,
    private readonly rows: () => Iterable<Element>,
    private wanted: number | null,
  ) {
    this.follows = isDesktopRoomFollowingLatest(wanted ?? 0);
  }

  position(): TimelinePosition {
    const { scrollTop, scrollHeight, clientHeight: viewHeight } = this.view;
    const fromEnd = Math.max(0, scrollHeight - viewHeight - scrollTop);
    return { fromEnd, fromStart: scrollTop, viewHeight };
  }

  toEnd({ animated }: { animated: boolean }): void {
    const { fromEnd, viewHeight } = this.position();
    this.follows = true;
    this.wanted = null;
    this.glides = animated && fromEnd > 1 && fromEnd <= LONGEST_GLIDE * viewHeight;
    if (this.glides) this.view.scrollTo({ top: this.topAt(0), behavior: 'smooth' });
    else this.moveTo(this.topAt(0));
  }

  /** The list has been scrolled, by whomever. */
  scrolled(): void {
    if (this.glides || this.wanted !== null) return;
    this.follows = isDesktopRoomFollowingLatest(this.position().fromEnd);
    this.note();
  }

  /** A glide is over. Something may have come below meanwhile. */
  rested(): void {
    if (!this.glides) return;
    this.glides = false;
    this.moveTo(this.topAt(0));
  }

  /** The person scrolls, also against a glide. */
  taken(): void {
    this.glides = false;
  }

  /** To be called after each change of the content or the view, before it is painted. */
  keep(): void {
    if (this.glides) return;
    const { scrollTop } = this.view;
    // The person may have scrolled, and the event still be on its way. At the very end it was the
    // browser, because the content has become shorter.
    const scrolled = scrollTop < this.topAt(0) ? scrollTop - this.scrollTop : 0;
    if (this.wanted !== null) this.moveTo(this.topAt(this.wanted));
    else if (this.topmost?.row.isConnected) {
      this.moveTo(scrollTop + scrolled + this.topOf(this.topmost.row) - this.topmost.top);
    }
    const hasMoreBelow = this.position().fromEnd > this.fromEnd - scrolled + 0.5;
    if (this.wanted === null && this.follows && hasMoreBelow) this.moveTo(this.topAt(0));
    if (this.topAt(0) > 0) this.wanted = null;
    this.note();
  }

  private note(): void {
    this.scrollTop = this.view.scrollTop;
    this.fromEnd = this.position().fromEnd;
    this.topmost = null;
    for (const row of this.rows()) {
      const top = this.topOf(row);
      if (top + row.getBoundingClientRect().height <= 0) continue;
      this.topmost = { row, top };
      return;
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
