import { messagesOf, type Transcript } from '@/chat-page/page/scroll/transcript';
import {
  type End,
  keepSelection,
  type Mark,
  markOf,
  selectedEnds,
} from '@/chat-page/page/selection';
import type { BlockList } from '@/chat-page/page/streaming/blockList';

/**
 * What the reader has marked, even if some of the messages are not in the document. When the message at
 * one end of the selection leaves the document, that end moves into the spacer that takes the message's
 * place. It returns to its text when the message is drawn again.
 */
export class MarkedText {
  /** The real places of selection ends that are in a spacer now: first the anchor, then the focus. */
  private away: (Mark | undefined)[] = [];
  /** The selection as it was last put back, when the message at one of its ends was drawn again. */
  private returned: End[] = [];

  constructor(
    private readonly transcript: Transcript,
    private readonly list: BlockList,
  ) {
    // "Select all" puts its ends into the spacers itself, and means the whole conversation.
    document.addEventListener('selectstart', ({ target }) => {
      if (target === document.body) this.away = [];
    });
  }

  /** Draws other items, or the same ones anew, and what was marked in them stays marked. */
  keep(redraw: () => void): void {
    const wereAway = this.away;
    const marks = this.marks();
    this.away = [];
    keepSelection(
      redraw,
      marks.map((mark, which) => ({
        ...mark,
        find: () => mark.find() ?? this.standIn(mark, which),
      })),
    );
    const hasReturned = marks.some((mark, which) => mark === wereAway[which] && !this.away[which]);
    if (hasReturned) this.returned = selectedEnds();
  }

  /** Whether the selection has only been put back, and the reader has marked nothing since. */
  hasReturned = (): boolean => {
    const ends = selectedEnds();
    return (
      ends.length > 0 &&
      ends.every(([node, offset], which) => {
        const [nodeThen, offsetThen] = this.returned[which] ?? [];
        return node === nodeThen && offset === offsetThen;
      })
    );
  };

  /** The first and the last item that is marked, by their place in the transcript. */
  items(): { first: number; last: number } | undefined {
    const [anchor, focus] = this.marks();
    if (!anchor || !focus) return undefined;
    const isCursor = anchor.messageId === focus.messageId && anchor.before === focus.before;
    if (isCursor && anchor.messageId !== undefined) return undefined;
    const indexes = selectedEnds().map((end, which) => {
      const { messageId } = which === 0 ? anchor : focus;
      return this.transcript.indexOf(messageId) ?? this.edgeAt(end);
    });
    return { first: Math.min(...indexes), last: Math.max(...indexes) };
  }

  /**
   * The item of an end that belongs to no message: the first or last of all, or the first that is
   * drawn.
   */
  private edgeAt([node, offset]: End): number {
    const drawn = document.createRange();
    drawn.selectNode(this.list.element);
    const side = drawn.comparePoint(node, offset);
    if (side === 0) return this.firstDrawn();
    return side < 0 ? 0 : this.transcript.entries.length - 1;
  }

  private firstDrawn(): number {
    const [block] = this.list.blocks;
    return block ? this.transcript.entries.indexOf(block.entry) : 0;
  }

  private marks(): Mark[] {
    return selectedEnds().map((end, which) => {
      const away = this.list.isSpacer(end[0]) ? this.away[which] : undefined;
      return away ?? this.markIn(end);
    });
  }

  /** A closed fold has no text of its messages. An end in it belongs to the first of them. */
  private markIn(end: End): Mark {
    const mark = markOf(end);
    const block = this.list.blocks.find(({ element }) => element.contains(end[0]));
    const messageId = mark.messageId ?? (block && messagesOf(block.entry.item)[0]?.id);
    return { ...mark, messageId };
  }

  /** The place in the document for an end whose text is not drawn any more. */
  private standIn(mark: Mark, which: number): End | undefined {
    const index = this.transcript.indexOf(mark.messageId);
    if (index === undefined) return this.gapAt(selectedEnds()[which]);
    const first = this.firstDrawn();
    const block = this.list.blocks[index - first];
    // The message's turn has been folded meanwhile.
    if (block) return [block.element, 0];
    this.away[which] = mark;
    return [index < first ? this.list.above : this.list.below, 0];
  }

  /** When a message is removed, an end in it is left between two items. It moves to the next item. */
  private gapAt(end: End | undefined): End | undefined {
    if (end?.[0] !== this.list.element) return end;
    return [this.list.element.children[end[1]] ?? this.list.below, 0];
  }
}
