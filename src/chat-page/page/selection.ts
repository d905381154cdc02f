import { rowOf, rowSelector } from '@/chat-page/page/dom';

type End = [node: Node, offset: number];

/**
 * Redraws something without losing what the reader has selected in it. What is moved inside the
 * document is selected again; what is replaced is found by its place in the message's text.
 */
export function keepSelection<Result>(redraw: () => Result): Result {
  const selection = getSelection();
  // An empty one counts too: a pressed mouse goes on selecting from there.
  if (!selection?.anchorNode || !selection.focusNode) return redraw();
  const anchor: End = [selection.anchorNode, selection.anchorOffset];
  const focus: End = [selection.focusNode, selection.focusOffset];
  const findAnchor = remember(anchor);
  const findFocus = remember(focus);

  const result = redraw();
  const isKept =
    isStill(anchor, selection.anchorNode, selection.anchorOffset) &&
    isStill(focus, selection.focusNode, selection.focusOffset);
  const [from, to] = isKept ? [] : [findAnchor(), findFocus()];
  if (from && to) selection.setBaseAndExtent(...from, ...to);
  return result;
}

/** Among elements the offset counts children: it has to change when one is put in before it. */
const isStill = ([node, offset]: End, nodeNow: Node | null, offsetNow: number): boolean =>
  node === nodeNow && (offset === offsetNow || !(node instanceof Text));

function remember([node, offset]: End): () => End | undefined {
  const element = node instanceof Element ? node : node.parentElement;
  const row = rowOf(element);
  const id = row?.dataset.id;
  let before = 0;
  if (row) {
    const range = document.createRange();
    range.setStart(row, 0);
    range.setEnd(node, offset);
    before = range.toString().length;
  }
  return () => {
    if (node.isConnected) return [node, Math.min(offset, lengthOf(node))];
    const now = id === undefined ? null : document.querySelector(rowSelector(id));
    return now ? textAt(now, before) : undefined;
  };
}

const lengthOf = (node: Node): number =>
  node instanceof Text ? node.length : node.childNodes.length;

function textAt(row: Element, before: number): End | undefined {
  const texts = document.createTreeWalker(row, NodeFilter.SHOW_TEXT);
  let left = before;
  for (let text = texts.nextNode(); text instanceof Text; text = texts.nextNode()) {
    if (left <= text.length) return [text, left];
    left -= text.length;
  }
  return undefined;
}
