export interface SelectedText {
  selectedText: string;
  /** Counted from 1; only code has numbered lines. */
  line?: number;
  endLine?: number;
}

const lineAt = (node: Node): number | undefined => {
  const element = node instanceof Element ? node : node.parentElement;
  return Number(element?.closest<HTMLElement>('[data-line]')?.dataset.line) || undefined;
};

/** What is selected inside this part of the page, and where. A page within it keeps its own. */
export function selectionIn(area: HTMLElement): (SelectedText & { place: DOMRect }) | null {
  const selection = document.getSelection();
  const selectedText = selection?.toString() ?? '';
  if (!selection?.rangeCount || !selectedText.trim()) return null;
  const range = selection.getRangeAt(0);
  if (!area.contains(range.commonAncestorContainer)) return null;
  const line = lineAt(range.startContainer);
  const lastLine = lineAt(range.endContainer);
  // A whole line that is taken by three clicks ends before the first letter of the next.
  const isBeforeText = range.endOffset === 0 && lastLine !== line;
  const endLine = lastLine && isBeforeText ? lastLine - 1 : lastLine;
  return { selectedText, line, endLine, place: range.getBoundingClientRect() };
}
