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
 * Keeps a scrolled list in place while its content changes. It holds on to one of these:
 *
 *     a wanted offset   until there is enough content to scroll to it
 *     the end           while the person is near it
 *     the topmost row   further up: nothing that comes, grows or goes elsewhere moves what is read
 */
export class TimelineScroller {
  private follows: boolean;
  private topmost: { row: Element; top: number } | null = null;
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
    else this.keep();
  }

  /** The list has been scrolled, by whomever. */
  scrolled(): void {
    if (this.glides || this.wanted !== null) return;
    this.follows = isDesktopRoomFollowingLatest(this.position().fromEnd);
    this.note();
  }

  /** A glide is over, or the person has taken hold of the list. */
  rested(): void {
    if (!this.glides) return;
    this.glides = false;
    this.scrolled();
    this.keep();
  }

  /** To be called after each change of the content or the view, before it is painted. */
  keep(): void {
    if (this.glides) return;
    if (this.follows || this.wanted !== null) this.moveTo(this.topAt(this.wanted ?? 0));
    else if (this.topmost?.row.isConnected) {
      this.moveTo(this.view.scrollTop + this.topOf(this.topmost.row) - this.topmost.top);
    }
    if (this.topAt(0) > 0) this.wanted = null;
    this.note();
  }

  private note(): void {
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
