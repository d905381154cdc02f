import { closest, rowSelector } from '@/chat-page/page/dom';

export type End = [node: Node, offset: number];

/** Remembers an end of the selection by its place in the text of a message. */
export interface Mark {
  messageId: string | undefined;
  /** How many characters of the message come before it. */
  before: number;
  /** Gives the end as it is in the document now; nothing while its text is not there. */
  find: () => End | undefined;
}

/** The anchor and the focus, or nothing. */
export function selectedEnds(): End[] {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection() ?? {};
  if (!anchorNode || !focusNode) return [];
  return [
    [anchorNode, anchorOffset ?? 0],
    [focusNode, focusOffset ?? 0],
  ];
}

/**
 * Redraws something without losing what the reader has selected in it. What is moved inside the
 * document is selected again; what is replaced is found by its place in the message's text.
 */
export function keepSelection(redraw: () => void, marks = selectedEnds().map(markOf)): void {
  redraw();
  // To read the selection after a change has the engine lay out the page at once.
  if (marks.length === 0) return;
  // An empty selection counts too: a pressed mouse goes on selecting from there.
  const [anchorNow, focusNow] = selectedEnds();
  const [anchor, focus] = marks.map(({ find }) => find());
  if (!anchor || !focus || !anchorNow || !focusNow) return;
  const [anchorStays, focusStays] = [isStill(anchor, anchorNow), isStill(focus, focusNow)];
  if (anchorStays && focusStays) return;
  getSelection()?.setBaseAndExtent(
    ...(anchorStays ? anchorNow : anchor),
    ...(focusStays ? focusNow : focus),
  );
}

/** In an element the offset counts children, and rightly changes when another child is put in before. */
const isStill = ([node, offset]: End, [nodeNow, offsetNow]: End): boolean =>
  node === nodeNow && (offset === offsetNow || !(node instanceof Text));

export function markOf([node, offset]: End): Mark {
  const text = textAround(node);
  const messageId = text?.dataset.id ?? text?.dataset.toolMessageId;
  let before = 0;
  if (text) {
    const range = document.createRange();
    range.setStart(text, 0);
    range.setEnd(node, offset);
    before = range.toString().length;
  }
  return {
    messageId,
    before,
    find() {
      if (node.isConnected) return [node, Math.min(offset, lengthOf(node))];
      const now = messageId === undefined ? null : document.querySelector(textSelector(messageId));
      return now ? textAt(now, before, offset === 0) : undefined;
    },
  };
}

/** What is drawn of one message: its row, or its tool in a group. */
const textSelector = (messageId: string) =>
  `${rowSelector(messageId)}, [data-tool-message-id="${CSS.escape(messageId)}"]`;

function textAround(node: Node): HTMLElement | null {
  const element = node instanceof Element ? node : node.parentElement;
  return (
    closest(element, '[data-id]') ??
    closest(element, '[data-tool-message-id]') ??
    // Between the rows of an item.
    closest(element, '.chat-virtual-item')?.querySelector('[data-id], [data-tool-message-id]') ??
    null
  );
}

const lengthOf = (node: Node): number =>
  node instanceof Text ? node.length : node.childNodes.length;

/**
 * The place with so many characters before it. The end of one paragraph and the start of the next both
 * fit; `startsText` chooses the second.
 */
function textAt(row: Element, before: number, startsText: boolean): End | undefined {
  const texts = document.createTreeWalker(row, NodeFilter.SHOW_TEXT);
  let left = before;
  let found: End | undefined;
  for (let text = texts.nextNode(); text instanceof Text; text = texts.nextNode()) {
    if (left <= text.length) found = [text, left];
    if (left < text.length || (found && !startsText)) break;
    left -= text.length;
  }
  return found;
}
