import { messagesOf, type Transcript } from '@/chat-page/page/scroll/transcript';
import {
  type End,
  keepSelection,
  type SavedEnd,
  saveEnd,
  selectedEnds,
} from '@/chat-page/page/selection';
import type { BlockList } from '@/chat-page/page/streaming/blockList';

/**
 * The reader's selection in the transcript, of which only some messages are in the document. When the
 * message at one end of the selection is removed from the document, that end moves into the spacer there.
 * It moves back into its text when the message is drawn again.
 */
export class TranscriptSelection {
  /** The real places of selection ends that are in a spacer now: first the anchor, then the focus. */
  private away: (SavedEnd | undefined)[] = [];
  /** The selection as it was last restored, when the message at one of its ends was drawn again. */
  private restored: End[] = [];

  constructor(
    private readonly transcript: Transcript,
    private readonly list: BlockList,
  ) {
    // "Select all" puts both ends into the spacers. There they mean the whole conversation, so older ends
    // are forgotten.
    document.addEventListener('selectstart', ({ target }) => {
      if (target === document.body) this.away = [];
    });
  }

  /** Draws other items, or the same items again, and keeps the selection. */
  keep(redraw: () => void): void {
    const wereAway = this.away;
    const ends = this.savedEnds();
    this.away = [];
    keepSelection(
      redraw,
      ends.map((end, which) => ({
        ...end,
        find: () => end.find() ?? this.substituteFor(end, which),
      })),
    );
    const isRestored = ends.some((end, which) => end === wereAway[which] && !this.away[which]);
    if (isRestored) this.restored = selectedEnds();
  }

  /** Whether the selection was only restored, and the reader has selected nothing since. */
  isRestored = (): boolean => {
    const ends = selectedEnds();
    return (
      ends.length > 0 &&
      ends.every(([node, offset], which) => {
        const [nodeThen, offsetThen] = this.restored[which] ?? [];
        return node === nodeThen && offset === offsetThen;
      })
    );
  };

  /** The indexes of the first and the last selected item in the transcript. */
  items(): { first: number; last: number } | undefined {
    const [anchor, focus] = this.savedEnds();
    if (!anchor || !focus) return undefined;
    const isCursor = anchor.messageId === focus.messageId && anchor.before === focus.before;
    if (isCursor && anchor.messageId !== undefined) return undefined;
    const indexes = selectedEnds().map((end, which) => {
      const { messageId } = which === 0 ? anchor : focus;
      return this.transcript.indexOf(messageId) ?? this.edgeAt(end);
    });
    return { first: Math.min(...indexes), last: Math.max(...indexes) };
  }

  /** The item for an end that belongs to no message: the first or last of all, or the first drawn one. */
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

  private savedEnds(): SavedEnd[] {
    return selectedEnds().map((end, which) => {
      const away = this.list.isSpacer(end[0]) ? this.away[which] : undefined;
      return away ?? this.save(end);
    });
  }

  /**
   * An end in a closed fold is saved as one in the fold's first message, because the messages themselves
   * are not in the document.
   */
  private save(end: End): SavedEnd {
    const saved = saveEnd(end);
    const block = this.list.blocks.find(({ element }) => element.contains(end[0]));
    const messageId = saved.messageId ?? (block && messagesOf(block.entry.item)[0]?.id);
    return { ...saved, messageId };
  }

  /** The place in the document for an end whose text is not drawn any more. */
  private substituteFor(end: SavedEnd, which: number): End | undefined {
    const index = this.transcript.indexOf(end.messageId);
    if (index === undefined) return this.gapAt(selectedEnds()[which]);
    const first = this.firstDrawn();
    const block = this.list.blocks[index - first];
    // The message has been folded meanwhile, so the end moves to the beginning of its item.
    if (block) return [block.element, 0];
    this.away[which] = end;
    return [index < first ? this.list.above : this.list.below, 0];
  }

  /**
   * If the message of an end was removed, the end is now between two items. It moves to the next item.
   */
  private gapAt(end: End | undefined): End | undefined {
    if (end?.[0] !== this.list.element) return end;
    return [this.list.element.children[end[1]] ?? this.list.below, 0];
  }
}
