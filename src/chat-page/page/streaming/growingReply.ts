import { parseElement, parseNodes } from '@/chat-page/page/dom';
import { renderMarkdown } from '@/chat-page/page/markdown/markdown';
import { settledLength } from '@/chat-page/page/markdown/settledLength';
import { keepSelection } from '@/chat-page/page/selection';
import { bundleBlocks } from '@/chat-page/page/streaming/bundleBlocks';
import { morphChildren } from '@/chat-page/page/streaming/morph';

/** Elements that can't contain the caret. */
const CLOSED = 'br, hr, img, input, button, math';

/** The body of a reply that is still being written. Only its last block is drawn again. */
export class GrowingReply {
  private text = '';
  /** The beginning of the text that is not drawn again, and its last node. */
  private settled = '';
  private lastSettled?: ChildNode;
  private readonly caret = parseElement('<span class="streaming-caret"></span>');

  constructor(private readonly body: Element) {}

  /** Returns false if the whole reply was drawn again meanwhile, which removes the caret. */
  isShownIn(body: Element): boolean {
    return body.contains(this.caret);
  }

  write(text: string): void {
    if (text === this.text && this.caret.isConnected) return;
    keepSelection(() => this.draw(text));
  }

  private draw(text: string): void {
    this.text = text;
    if (text.slice(0, this.settled.length) !== this.settled) {
      this.settled = '';
      this.lastSettled = undefined;
    }

    const end = settledLength(text, this.settled.length);
    const finished = text.slice(this.settled.length, end);
    const fresh = parseElement(`<div>${finished && renderMarkdown(finished)}</div>`);
    const lastBlock = parseNodes(renderMarkdown(text.slice(end), { growing: true }));
    const lastFinished = fresh.lastChild;
    fresh.append(...lastBlock);
    // If a long reply is already on the screen, its blocks are in bundles. The fresh blocks get the same
    // bundles, so that unchanged blocks are recognised.
    if (lastFinished && !this.lastSettled) bundleBlocks(fresh, lastFinished);

    this.caret.remove();
    const first = this.lastSettled ? this.lastSettled.nextSibling : this.body.firstChild;
    const nodes = morphChildren(this.body, first, [...fresh.childNodes]);
    this.settled = text.slice(0, end);
    if (lastFinished) {
      this.lastSettled = nodes.at(-1 - lastBlock.length);
      bundleBlocks(this.body, this.lastSettled);
    }
    placeAtEnd(this.body, this.caret);
  }
}

/** Puts the caret right after the last character, in the innermost element there. */
function placeAtEnd(element: Element, caret: Element): void {
  let last = element.lastChild;
  while (last instanceof Text && !/\S/.test(last.data)) last = last.previousSibling;
  if (last instanceof Element && !last.matches(CLOSED)) placeAtEnd(last, caret);
  else element.insertBefore(caret, last?.nextSibling ?? null);
}
