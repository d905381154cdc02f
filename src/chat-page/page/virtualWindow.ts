import type { ChatWebViewInitialScroll, ReadingPlace } from '@/chat-page/channel';
import type { BlockList } from '@/chat-page/page/blockList';
import { all, clamp, rowSelector } from '@/chat-page/page/dom';
import { recordMetric } from '@/chat-page/page/metrics';
import { messagesOf, type Transcript } from '@/chat-page/page/transcript';

const MAX_RENDERED_ITEMS = 48;
const INITIAL_BOTTOM_RENDERED_ITEMS = 16;
/** By how many items the window moves, and how many it keeps above an item that is gone to. */
const WINDOW_SHIFT_ITEMS = 16;
/** The window moves when the screen comes this close to its edge. */
const WINDOW_OVERSCAN_PX = 640;
const MESSAGE_MARGIN_PX = 28;

export interface VirtualWindowConfig {
  scrollRoot: HTMLElement;
  transcript: Transcript;
  list: BlockList;
  /** What follows the last item of the conversation, if anything. */
  tailHtml: () => string;
  scrollTo: (top: number) => void;
  afterRender: () => void;
}

/** Decides which items are in the document, and keeps what is being read still while that changes. */
export class VirtualWindow {
  private start = 0;
  private end = 0;
  private lastTop = 0;
  private readonly root: HTMLElement;
  private readonly transcript: Transcript;
  private readonly list: BlockList;

  constructor(private readonly config: VirtualWindowConfig) {
    this.root = config.scrollRoot;
    this.transcript = config.transcript;
    this.list = config.list;
  }

  reset(scroll: ChatWebViewInitialScroll): void {
    this.list.clear();
    this.transcript.forgetAll();
    this.transcript.rebuild();
    if (scroll.kind === 'position') this.openAt(scroll);
    else {
      this.render(this.count - INITIAL_BOTTOM_RENDERED_ITEMS);
      this.config.scrollTo(this.root.scrollHeight);
    }
    this.coverScreen();
  }

  /** Draws what has changed in the conversation: at its end, or around what is being read. */
  refresh(atBottom: boolean): void {
    const places = atBottom ? [] : this.placesOnScreen();
    const size = this.end - this.start;
    const reachedEnd = this.end === this.count;
    const countBefore = this.count;
    const indexBefore = this.transcript.indexOf(places[0]?.messageId) ?? 0;
    this.measure();
    this.transcript.rebuild();

    if (atBottom) {
      // New items join the window; older ones are not drawn before somebody scrolls to them.
      const grown = Math.max(size + this.count - countBefore, INITIAL_BOTTOM_RENDERED_ITEMS);
      this.render(this.count - Math.min(grown, MAX_RENDERED_ITEMS));
      return;
    }
    const index = this.transcript.indexOf(places[0]?.messageId) ?? indexBefore;
    const lead = Math.max(indexBefore - this.start, this.start === 0 ? WINDOW_SHIFT_ITEMS : 0);
    const start = clamp(index - lead, 0, this.count - INITIAL_BOTTOM_RENDERED_ITEMS);
    this.render(start, reachedEnd ? MAX_RENDERED_ITEMS : Math.max(size, lead + 1));
    this.returnTo(places);
    this.coverScreen();
  }

  /** Moves the window ahead of a reader who scrolls through the history. */
  handleScroll = (): void => {
    const moved = this.root.scrollTop - this.lastTop;
    this.lastTop += moved;
    const { above, below } = this.reserve();
    if (above < 0 || below < 0) this.coverScreen();
    else if (moved < 0 && above < WINDOW_OVERSCAN_PX) this.shift(this.start - WINDOW_SHIFT_ITEMS);
    else if (moved > 0 && below < WINDOW_OVERSCAN_PX) this.shift(this.start + WINDOW_SHIFT_ITEMS);
  };

  ensureBottomWindow = (): void => {
    if (this.end < this.count) this.moveTo(this.count);
  };

  /** Draws the first items and gives the way to them. */
  bringTop(): () => number {
    this.moveTo(0);
    return () => 0;
  }

  /** Draws a message and gives the way to it; none for one that is unknown or folded away. */
  bringMessage(messageId: string): (() => number) | undefined {
    const index = this.transcript.indexOf(messageId);
    if (index === undefined) return undefined;
    const places = this.placesOnScreen();
    const { start } = this;
    this.moveTo(index - WINDOW_SHIFT_ITEMS);
    if (this.rowOf(messageId)) {
      return () => this.root.scrollTop + (this.topOf(messageId) ?? 0) - MESSAGE_MARGIN_PX;
    }
    this.moveTo(start);
    this.returnTo(places);
    return undefined;
  }

  /** The messages on the screen from the top down; one that is in a closed fold stands for it. */
  placesOnScreen(): ReadingPlace[] {
    const screen = this.root.getBoundingClientRect();
    const onScreen = (element: Element) => {
      const { top, bottom } = element.getBoundingClientRect();
      return bottom > screen.top + 1 && top < screen.bottom;
    };
    return this.list.blocks
      .filter(({ element }) => onScreen(element))
      .flatMap(({ element, entry }) => {
        const rows = all(element, '[data-id]').filter((row) => isUnfolded(row) && onScreen(row));
        const ids =
          rows.length > 0 ? rows.map((row) => row.dataset.id) : [messagesOf(entry.item)[0]?.id];
        return ids.map((messageId = '') => ({ messageId, top: this.topOf(messageId) ?? 0 }));
      });
  }

  /** A message's own row, if it is in the document and not folded away. */
  rowOf = (messageId: string): Element | undefined => {
    const row = this.blockOf(messageId)?.querySelector(rowSelector(messageId));
    return row && isUnfolded(row) ? row : undefined;
  };

  private get count(): number {
    return this.transcript.entries.length;
  }

  private openAt(scroll: ChatWebViewInitialScroll & { kind: 'position' }): void {
    const { scrollTop, distanceFromBottom, place } = scroll;
    const known = this.transcript.indexOf(place?.messageId);
    if (place && known !== undefined) {
      this.moveTo(known - WINDOW_SHIFT_ITEMS);
      this.returnTo([place]);
    } else if (this.count <= MAX_RENDERED_ITEMS) {
      this.moveTo(0);
      this.config.scrollTo(scrollTop);
    } else {
      // The offset was one among other heights; the distance from the end has changed least.
      const offset = this.transcript.heightOf() - this.root.clientHeight - distanceFromBottom;
      const index = this.transcript.indexAtOffset(offset);
      this.moveTo(index - WINDOW_SHIFT_ITEMS);
      this.scrollToItem(index);
    }
  }

  /** No spacer may be seen, as it would be after a fling or behind a few short items. */
  private coverScreen(): void {
    const { above, below } = this.reserve();
    if (above >= 0 && below >= 0) return;
    const firstSeen = this.transcript.indexOf(this.placesOnScreen()[0]?.messageId);
    if (firstSeen !== undefined) {
      this.shift(firstSeen - (above < 0 ? 2 * WINDOW_SHIFT_ITEMS : WINDOW_SHIFT_ITEMS));
      return;
    }
    const top = this.root.scrollTop;
    const index = this.transcript.indexAtOffset(top);
    const atEnd = top + this.root.clientHeight >= this.root.scrollHeight - 1;
    this.moveTo(above < 0 ? index - WINDOW_SHIFT_ITEMS : index);
    this.config.scrollTo(atEnd ? this.root.scrollHeight : top);
    // The items are rarely as high as they were estimated.
    if (Math.min(...Object.values(this.reserve())) < 0) this.scrollToItem(index);
    this.lastTop = this.root.scrollTop;
  }

  private shift(start: number): void {
    const places = this.placesOnScreen();
    const indexes = places.map(({ messageId }) => this.transcript.indexOf(messageId) ?? start);
    this.moveTo(clamp(start, Math.max(...indexes) + 1 - MAX_RENDERED_ITEMS, Math.min(...indexes)));
    this.returnTo(places);
  }

  private moveTo(start: number): void {
    this.measure();
    this.render(Math.min(start, this.count - MAX_RENDERED_ITEMS));
  }

  private render(start: number, size = MAX_RENDERED_ITEMS): void {
    const began = performance.now();
    this.start = Math.max(0, start);
    this.end = Math.min(this.start + Math.min(size, MAX_RENDERED_ITEMS), this.count);
    const tail = this.end === this.count ? this.config.tailHtml() : '';
    this.list.show(this.transcript.entries.slice(this.start, this.end), tail);
    this.list.setSpacers(
      this.transcript.heightOf(0, this.start),
      this.transcript.heightOf(this.end),
    );
    this.config.afterRender();
    recordMetric('webview.render_window', performance.now() - began);
  }

  private measure(): void {
    for (const { entry, element } of this.list.blocks) {
      this.transcript.recordHeight(entry, element.getBoundingClientRect().height);
    }
  }

  /** How far the drawn items reach beyond each end of the screen; endless where no more exist. */
  private reserve(): { above: number; below: number } {
    const screen = this.root.getBoundingClientRect();
    const drawn = this.list.edges();
    return {
      above: this.start > 0 ? screen.top - drawn.top : Number.POSITIVE_INFINITY,
      below: this.end < this.count ? drawn.bottom - screen.bottom : Number.POSITIVE_INFINITY,
    };
  }

  /**
   * Places are kept by message, not by item: when a turn ends and folds, its items are others, and
   * the answer that is being read must not move. A row that is still shown is preferred to a fold.
   */
  private returnTo(places: ReadingPlace[]): void {
    const place = places.find(({ messageId }) => this.rowOf(messageId)) ?? places[0];
    const top = place && this.topOf(place.messageId);
    if (place && top !== undefined) {
      const wanted = this.rowOf(place.messageId) ? place.top : this.foldTop(place);
      if (Math.abs(top - wanted) >= 0.5) this.config.scrollTo(this.root.scrollTop + top - wanted);
    }
    this.lastTop = this.root.scrollTop;
  }

  /** A fold may be far lower than what it has taken in; it stays on the screen. */
  private foldTop({ messageId, top }: ReadingPlace): number {
    const height = this.blockOf(messageId)?.getBoundingClientRect().height ?? 0;
    return top + height > 0 ? top : 0;
  }

  private scrollToItem(index: number): void {
    const block = this.list.blocks[index - this.start]?.element;
    if (block) this.config.scrollTo(this.root.scrollTop + this.screenTop(block));
  }

  /** Of a message's row, or else of the item that folds it, below the item's time. */
  private topOf(messageId: string): number | undefined {
    const element =
      this.rowOf(messageId) ??
      this.blockOf(messageId)?.querySelector(':scope > :not(.time-separator)');
    return element ? this.screenTop(element) : undefined;
  }

  private blockOf(messageId: string): HTMLElement | undefined {
    return this.list.blocks[(this.transcript.indexOf(messageId) ?? -1) - this.start]?.element;
  }

  private screenTop(element: Element): number {
    return element.getBoundingClientRect().top - this.root.getBoundingClientRect().top;
  }
}

const isUnfolded = (row: Element): boolean => !row.closest('details:not([open])');
