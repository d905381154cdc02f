export interface SelectedText {
  selectedText: string;
  /** The number of the first selected line, counted from 1. Only code has numbered lines. */
  line?: number;
  endLine?: number;
}

const lineAt = (node: Node): number | undefined => {
  const element = node instanceof Element ? node : node.parentElement;
  return Number(element?.closest<HTMLElement>('[data-line]')?.dataset.line) || undefined;
};

/** The text that is selected inside `area`, and its position. Selections in an iframe are ignored. */
export function selectionIn(area: HTMLElement): (SelectedText & { place: DOMRect }) | null {
  const selection = document.getSelection();
  const selectedText = selection?.toString() ?? '';
  if (!selection?.rangeCount || !selectedText.trim()) return null;
  const range = selection.getRangeAt(0);
  if (!area.contains(range.commonAncestorContainer)) return null;
  const line = lineAt(range.startContainer);
  const lastLine = lineAt(range.endContainer);
  // A triple click selects a whole line, but the selection ends at the start of the next line. That line is
  // not counted.
  const isBeforeText = range.endOffset === 0 && lastLine !== line;
  const endLine = lastLine && isBeforeText ? lastLine - 1 : lastLine;
  return { selectedText, line, endLine, place: range.getBoundingClientRect() };
}
