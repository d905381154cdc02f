export interface KeyboardShortcut {
  /** The `key` of the browser's keyboard event, in upper or lower case: "k", "/", "arrowdown". */
  key: string;
  metaOrCtrl?: boolean;
  shift?: boolean;
  /** Whether the shortcut also works while a text field has the focus. */
  allowEditable?: boolean;
  /**
   * Turns the shortcut off while the focus is in a menu, a list of options or a dialog. If the shortcut has
   * an arrow key, also in controls that use the arrow keys.
   */
  ignoreWidgets?: boolean;
  /** Called at each press. If it returns false, the shortcut does nothing and the key works as usual. */
  isMeant?(): boolean;
}

const outsideDialogs = { metaOrCtrl: true, allowEditable: true, ignoreWidgets: true };

/**
 * The shortcuts of the whole app. The web view that draws a conversation passes them on to the app, so that
 * they also work while the focus is there.
 */
export const APP_SHORTCUTS = {
  switcher: { key: 'k', ...outsideDialogs },
  help: { key: '/', ...outsideDialogs },
  refresh: { key: 'r', metaOrCtrl: true, allowEditable: true },
  /** Copies the selected text of a conversation, or else its newest message. */
  copy: { key: 'c', metaOrCtrl: true, shift: true },
} satisfies Record<string, KeyboardShortcut>;

export type KeyPress = Pick<KeyboardEvent, 'key' | 'metaKey' | 'ctrlKey' | 'shiftKey' | 'altKey'>;

export function matchesShortcut(press: KeyPress, shortcut: KeyboardShortcut): boolean {
  const { key, metaOrCtrl = false, shift = false } = shortcut;
  // On some keyboards, a sign such as "/" can only be typed with Shift. So Shift is allowed for signs.
  const isSign = /^[^\p{L}\s]$/u.test(key);
  return (
    press.key.toLowerCase() === key.toLowerCase() &&
    (press.metaKey || press.ctrlKey) === metaOrCtrl &&
    (press.shiftKey === shift || (isSign && !shift)) &&
    !press.altKey
  );
}

/**
 * Whether a key types a character. The space bar does not count: outside a text field, it scrolls or
 * presses a button.
 */
export const isTyped = ({ key, metaKey, ctrlKey, altKey }: KeyPress): boolean =>
  key.length === 1 && key !== ' ' && !metaKey && !ctrlKey && !altKey;

/**
 * The `keyCode` of a key that the input method has used. In Safari, only this code identifies the key that
 * confirms a Chinese word, because `isComposing` is already false.
 */
const PROCESSED_BY_INPUT_METHOD = 229;

/**
 * Whether a key is meant for the input method and not for the app, such as Enter while Chinese is being
 * typed.
 */
export const isForInputMethod = (
  key: Partial<Pick<KeyboardEvent, 'isComposing' | 'keyCode'>>,
): boolean => !!key.isComposing || key.keyCode === PROCESSED_BY_INPUT_METHOD;
