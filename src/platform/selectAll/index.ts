import { matchesShortcut } from '@/model/screen/keyboardShortcut';

const SELECT_ALL = { key: 'a', metaOrCtrl: true };

/**
 * While the cursor is in `view`, "Select all" selects only the element that `content` returns, and nothing around it.
 * The returned function ends this.
 */
export function limitSelectAll(view: Node, content: () => Node | null): () => void {
  const select = (event: KeyboardEvent) => {
    const selection = getSelection();
    const isHere = !!selection && view.contains(selection.anchorNode);
    const wanted = isHere && matchesShortcut(event, SELECT_ALL) && content();
    if (!wanted) return;
    event.preventDefault();
    const all = document.createRange();
    all.selectNode(wanted);
    selection.removeAllRanges();
    selection.addRange(all);
  };
  document.addEventListener('keydown', select);
  return () => document.removeEventListener('keydown', select);
}
