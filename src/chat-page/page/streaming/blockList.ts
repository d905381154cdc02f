import { parseElement } from '@/chat-page/page/dom';
import { type Entry, unfoldedMessage } from '@/chat-page/page/scroll/transcript';
import { morph, reuseElements } from '@/chat-page/page/streaming/morph';

export interface Block {
  entry: Entry;
  element: HTMLElement;
}

export interface BlockListConfig {
  container: HTMLElement;
  blockHtml: (entry: Entry) => string;
  /** Prepares a block that is not in the document yet. */
  prepare: (fresh: HTMLElement) => void;
}

/**
 * The _blocks_: the elements of the items that are in the document. They are between two spacers, which
 * are as high as all other items. A block is left alone while its item doesn't change.
 */
export class BlockList {
  blocks: Block[] = [];
  readonly above = spacer('top');
  readonly below = spacer('bottom');
  readonly element = parseElement('<div class="chat-virtual-window"></div>');
  private tail: { html: string; element: HTMLElement } | null = null;

  constructor(private readonly config: BlockListConfig) {}

  clear(): void {
    this.blocks = [];
    this.tail = null;
    this.element.replaceChildren();
    this.config.container.replaceChildren(this.above, this.element, this.below);
  }

  /** `tailHtml` is one element that follows the last block, or nothing. */
  show(entries: Entry[], tailHtml: string): void {
    const shown = this.match(entries);
    const staying = new Set(shown.values());
    const removed = this.blocks
      .filter((block) => !staying.has(block))
      .map(({ element }) => element);
    for (const element of removed) element.remove();

    if (tailHtml !== this.tail?.html) {
      this.tail?.element.remove();
      this.tail = tailHtml ? { html: tailHtml, element: parseElement(tailHtml) } : null;
      if (this.tail) this.element.append(this.tail.element);
    }

    let next = this.element.firstChild;
    this.blocks = entries.map((entry) => {
      const element = this.draw(entry, shown.get(entry), removed);
      if (element === next) next = element.nextSibling;
      else this.element.insertBefore(element, next);
      return { entry, element };
    });
  }

  /**
   * Finds the blocks of items that are already shown. An answer keeps its block when its turn is folded.
   */
  private match(entries: Entry[]): Map<Entry, Block> {
    const byKey = new Map(this.blocks.map((block) => [block.entry.item.key, block]));
    const keys = new Set(entries.map(({ item }) => item.key));
    const leaving = this.blocks.filter(({ entry }) => !keys.has(entry.item.key));
    const byMessage = new Map(leaving.map((block) => [unfoldedMessage(block.entry), block]));
    const matches = new Map<Entry, Block>();
    for (const entry of entries) {
      const message = unfoldedMessage(entry);
      const block = byKey.get(entry.item.key) ?? (message && byMessage.get(message));
      if (block) matches.set(entry, block);
    }
    return matches;
  }

  setSpacers(above: number, below: number): void {
    this.above.style.height = `${Math.round(above)}px`;
    this.below.style.height = `${Math.round(below)}px`;
  }

  isSpacer = (node: Node): boolean => node === this.above || node === this.below;

  /** Where the blocks begin and end on the screen. */
  edges(): DOMRect {
    return this.element.getBoundingClientRect();
  }

  private draw(entry: Entry, shown: Block | undefined, removed: HTMLElement[]): HTMLElement {
    if (shown?.entry.signature === entry.signature) return shown.element;
    const fresh = parseElement(this.config.blockHtml(entry));
    this.config.prepare(fresh);
    reuseElements(fresh, removed);
    if (!shown) return fresh;
    morph(shown.element, fresh);
    return shown.element;
  }
}

const spacer = (side: string) =>
  parseElement(`<div class="chat-virtual-spacer" data-virtual-spacer="${side}"></div>`);
