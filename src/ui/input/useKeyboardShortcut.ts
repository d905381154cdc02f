import { useEffect } from 'react';
import { type KeyboardShortcut, matchesShortcut } from '@/model/screen/keyboardShortcut';
import { useLatest } from '@/ui/useLatest';
import { hasKeyboard, isEditable, isForInputMethod } from './keyboard';

const WIDGETS = '[role=menu], [role=listbox], [role=dialog]';
/** Only the arrows mean something to them. */
const ARROW_WIDGETS = '[role=radiogroup], [role=tablist], [role=feed]';

const isInWidget = (target: EventTarget | null, key: string): boolean =>
  target instanceof Element &&
  !!target.closest(key.startsWith('arrow') ? `${WIDGETS}, ${ARROW_WIDGETS}` : WIDGETS);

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
      const isForApp = !event.defaultPrevented && !isForInputMethod(event);
      if (!isForApp || !matchesShortcut(event, shortcut)) return;
      if (!shortcut.allowEditable && isEditable(event.target)) return;
      if (shortcut.ignoreWidgets && isInWidget(event.target, shortcut.key)) return;
      event.preventDefault();
      handler();
    }
    // On the way down, because text fields keep their key presses to themselves.
    document.addEventListener('keydown', answer, true);
    return () => document.removeEventListener('keydown', answer, true);
  }, [enabled, latest]);
}
