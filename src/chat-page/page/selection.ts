import { closest, rowSelector } from '@/chat-page/page/dom';

export type End = [node: Node, offset: number];

/** An end of the selection, remembered by its place in the text of a message. */
export interface SavedEnd {
  messageId: string | undefined;
  /** How many characters of the message are in front of this end. */
  before: number;
  /** Finds the end in the document as it is now. Returns undefined while its text is not there. */
  find: () => End | undefined;
}

/** The anchor and the focus of the selection, or an empty list. */
export function selectedEnds(): End[] {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection() ?? {};
  if (!anchorNode || !focusNode) return [];
  return [
    [anchorNode, anchorOffset ?? 0],
    [focusNode, focusOffset ?? 0],
  ];
}

/**
 * Redraws something and keeps what the reader has selected in it. Nodes that were moved are selected
 * again. Nodes that were replaced are found by their place in the message's text.
 */
export function keepSelection(redraw: () => void, saved = selectedEnds().map(saveEnd)): void {
  redraw();
  // If nothing is selected, don't read the selection: after a change, this makes the browser lay out the
  // page at once.
  if (saved.length === 0) return;
  // An empty selection is kept too: with a pressed mouse button, the reader goes on selecting from there.
  const [anchorNow, focusNow] = selectedEnds();
  const [anchor, focus] = saved.map(({ find }) => find());
  if (!anchor || !focus || !anchorNow || !focusNow) return;
  const [anchorStays, focusStays] = [isStill(anchor, anchorNow), isStill(focus, focusNow)];
  if (anchorStays && focusStays) return;
  getSelection()?.setBaseAndExtent(
    ...(anchorStays ? anchorNow : anchor),
    ...(focusStays ? focusNow : focus),
  );
}

/**
 * Whether an end is still in the same place. In an element, the offset counts the children, so it may
 * change when another child is inserted in front.
 */
const isStill = ([node, offset]: End, [nodeNow, offsetNow]: End): boolean =>
  node === nodeNow && (offset === offsetNow || !(node instanceof Text));

export function saveEnd([node, offset]: End): SavedEnd {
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

/** Selects what is drawn of one message: its row, or its tool in a group. */
const textSelector = (messageId: string) =>
  `${rowSelector(messageId)}, [data-tool-message-id="${CSS.escape(messageId)}"]`;

function textAround(node: Node): HTMLElement | null {
  const element = node instanceof Element ? node : node.parentElement;
  return (
    closest(element, '[data-id]') ??
    closest(element, '[data-tool-message-id]') ??
    // The node is between the rows of an item.
    closest(element, '.chat-virtual-item')?.querySelector('[data-id], [data-tool-message-id]') ??
    null
  );
}

const lengthOf = (node: Node): number =>
  node instanceof Text ? node.length : node.childNodes.length;

/**
 * The place with `before` characters in front of it. The end of one paragraph and the start of the next
 * both fit; `startsText` chooses the second.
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
