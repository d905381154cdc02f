export interface KeyboardShortcut {
  /** As the browser names it, in any letter case: "k", "/", "arrowdown". */
  key: string;
  metaOrCtrl?: boolean;
  shift?: boolean;
  /** Also while a text field has the focus. */
  allowEditable?: boolean;
  /** Not inside a menu or a dialog, and no arrows where they lead from one item to the next. */
  ignoreWidgets?: boolean;
  /** Asked at each press. With false, the key keeps the meaning that it has without the shortcut. */
  isMeant?(): boolean;
}

const inTheMainWindow = { metaOrCtrl: true, allowEditable: true, ignoreWidgets: true };

/** What the app answers wherever the focus is, and the browser therefore must not. */
export const APP_SHORTCUTS = {
  switcher: { key: 'k', ...inTheMainWindow },
  help: { key: '/', ...inTheMainWindow },
  refresh: { key: 'r', metaOrCtrl: true, allowEditable: true },
  copy: { key: 'c', metaOrCtrl: true, shift: true },
} satisfies Record<string, KeyboardShortcut>;

export type KeyPress = Pick<KeyboardEvent, 'key' | 'metaKey' | 'ctrlKey' | 'shiftKey' | 'altKey'>;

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

/** Where there is no text yet, a blank scrolls or presses something. */
export const isTyped = ({ key, metaKey, ctrlKey, altKey }: KeyPress): boolean =>
  key.length === 1 && key !== ' ' && !metaKey && !ctrlKey && !altKey;

/** Safari ends the composition before it reports the key that confirmed it, and marks that key so. */
const PROCESSED_BY_INPUT_METHOD = 229;

/** While Chinese is being typed, Enter, Escape and the arrows are not meant for the app. */
export const isForInputMethod = (
  key: Partial<Pick<KeyboardEvent, 'isComposing' | 'keyCode'>>,
): boolean => !!key.isComposing || key.keyCode === PROCESSED_BY_INPUT_METHOD;
