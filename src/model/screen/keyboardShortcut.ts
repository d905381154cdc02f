export interface KeyboardShortcut {
  /** As the browser names it, in any letter case: "k", "/", "arrowdown". */
  key: string;
  metaOrCtrl?: boolean;
  shift?: boolean;
  /** Also while a text field has the focus. */
  allowEditable?: boolean;
  /**
   * Off while the focus is in a menu, a list or a dialog. Arrows are also off in parts that use them
   * themselves.
   */
  ignoreWidgets?: boolean;
  /** Asked at each press. If it gives false, the key does what it does without the shortcut. */
  isMeant?(): boolean;
}

const inTheMainWindow = { metaOrCtrl: true, allowEditable: true, ignoreWidgets: true };

/**
 * Shortcuts that work wherever the focus is, also in the page that draws a conversation. That page keeps
 * the browser from answering them.
 */
export const APP_SHORTCUTS = {
  switcher: { key: 'k', ...inTheMainWindow },
  help: { key: '/', ...inTheMainWindow },
  refresh: { key: 'r', metaOrCtrl: true, allowEditable: true },
  copy: { key: 'c', metaOrCtrl: true, shift: true },
} satisfies Record<string, KeyboardShortcut>;

export type KeyPress = Pick<KeyboardEvent, 'key' | 'metaKey' | 'ctrlKey' | 'shiftKey' | 'altKey'>;

export function matchesShortcut(press: KeyPress, shortcut: KeyboardShortcut): boolean {
  const { key, metaOrCtrl = false, shift = false } = shortcut;
  // On some keyboards, a sign such as "/" needs Shift.
  const isSign = /^[^\p{L}\s]$/u.test(key);
  return (
    press.key.toLowerCase() === key.toLowerCase() &&
    (press.metaKey || press.ctrlKey) === metaOrCtrl &&
    (press.shiftKey === shift || (isSign && !shift)) &&
    !press.altKey
  );
}

/**
 * Whether a key types a character. A space does not count: outside a text field it scrolls, or presses a
 * button.
 */
export const isTyped = ({ key, metaKey, ctrlKey, altKey }: KeyPress): boolean =>
  key.length === 1 && key !== ' ' && !metaKey && !ctrlKey && !altKey;

/** Safari ends the composition before it reports the key that confirmed it. That key has this code. */
const PROCESSED_BY_INPUT_METHOD = 229;

/** While Chinese is being typed, Enter, Escape and the arrows are not meant for the app. */
export const isForInputMethod = (
  key: Partial<Pick<KeyboardEvent, 'isComposing' | 'keyCode'>>,
): boolean => !!key.isComposing || key.keyCode === PROCESSED_BY_INPUT_METHOD;
