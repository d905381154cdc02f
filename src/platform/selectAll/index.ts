import { matchesShortcut } from '@/model/screen/keyboardShortcut';

const SELECT_ALL = { key: 'a', metaOrCtrl: true };

/**
 * While the cursor is in `view`, "Select all" selects only the element that `content` returns, and nothing around it.
 * The returned function ends this.
 */
export function limitSelectAll(view: Node, content: () => Node | null): () => void {
  let isPressed = false;
  const notePress = ({ target }: Event) => {
    isPressed = view.contains(target as Node);
  };
  const select = (event: KeyboardEvent) => {
    const selection = getSelection();
    // After a press on selected text, the page has no cursor.
    const isHere = selection?.anchorNode ? view.contains(selection.anchorNode) : isPressed;
    const wanted = isHere && matchesShortcut(event, SELECT_ALL) && content();
    if (!wanted) return;
    event.preventDefault();
    const all = document.createRange();
    all.selectNode(wanted);
    selection?.removeAllRanges();
    selection?.addRange(all);
  };
  document.addEventListener('pointerdown', notePress, true);
  document.addEventListener('keydown', select);
  return () => {
    document.removeEventListener('pointerdown', notePress, true);
    document.removeEventListener('keydown', select);
  };
}
