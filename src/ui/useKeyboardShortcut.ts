import { useEffect } from 'react';
import { hasKeyboard, isEditable } from './keyboard';
import { useLatest } from './useLatest';

export interface KeyboardShortcut {
  /** As the browser names it, in any letter case: "k", "/", "arrowdown". */
  key: string;
  metaOrCtrl?: boolean;
  shift?: boolean;
  /** Also while a text field has the focus. */
  allowEditable?: boolean;
  /** Not inside a menu, a list box or a dialog, which have their own use for plain keys. */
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

const isInWidget = (target: EventTarget | null): boolean =>
  target instanceof Element && !!target.closest('[role=menu], [role=listbox], [role=dialog]');

/** Calls the latest handler when the keys are pressed. The phone has no shortcuts. */
export function useKeyboardShortcut(
  shortcut: KeyboardShortcut,
  enabled: boolean,
  handler: () => void,
): void {
  const latest = useLatest({ shortcut, handler });

  useEffect(() => {
    if (!hasKeyboard || !enabled) return;
    function answer(event: KeyboardEvent): void {
      const { shortcut, handler } = latest();
      if (event.defaultPrevented || event.isComposing || !matchesShortcut(event, shortcut)) return;
      if (!shortcut.allowEditable && isEditable(event.target)) return;
      if (shortcut.ignoreWidgets && isInWidget(event.target)) return;
      event.preventDefault();
      handler();
    }
    // On the way down, because text fields keep their key presses to themselves.
    document.addEventListener('keydown', answer, true);
    return () => document.removeEventListener('keydown', answer, true);
  }, [enabled, latest]);
}
