export interface KeyboardShortcut {
  /** As the browser names it, in any letter case: "k", "/", "arrowdown". */
  key: string;
  metaOrCtrl?: boolean;
  shift?: boolean;
  /** Also while a text field has the focus. */
  allowEditable?: boolean;
  /** Not inside a menu, a group of choices or a dialog, which have their own use for plain keys. */
  ignoreWidgets?: boolean;
}

type KeyPress = Pick<KeyboardEvent, 'key' | 'metaKey' | 'ctrlKey' | 'shiftKey' | 'altKey'>;

export function matchesShortcut(press: KeyPress, shortcut: KeyboardShortcut): boolean {
  const { key, metaOrCtrl = false, shift = false } = shortcut;
  // Some layouts need Shift to type a sign such as "/".
  const isSign = /^[^\p{L}\s]$/u.test(key);
  return (
    press.key.toLowerCase() === key.toLowerCase() &&
    (press.metaKey || press.ctrlKey) === metaOrCtrl &&
    (press.shiftKey === shift || (isSign && !shift)) &&
    !press.altKey
  );
}
