import { useEffect } from 'react';
import { type KeyboardShortcut, matchesShortcut } from '@/model/screen/keyboardShortcut';
import { useLatest } from '@/ui/useLatest';
import { hasKeyboard, isEditable } from './keyboard';

const WIDGETS = ['menu', 'listbox', 'radiogroup', 'tablist', 'dialog'];

const isInWidget = (target: EventTarget | null): boolean =>
  target instanceof Element && !!target.closest(WIDGETS.map((role) => `[role=${role}]`).join());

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
