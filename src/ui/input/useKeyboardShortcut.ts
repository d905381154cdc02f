import { useEffect } from 'react';
import {
  isForInputMethod,
  type KeyboardShortcut,
  matchesShortcut,
} from '@/model/screen/keyboardShortcut';
import { isModalOpen } from '@/platform/modal/focusLayers';
import { useLatest } from '@/ui/useLatest';
import { hasKeyboard, isEditable } from './keyboard';

/** In these widgets, all keys belong to the widget. */
const WIDGETS = '[role=menu], [role=listbox], [role=dialog]';
/** In these widgets, only the arrow keys belong to the widget. */
const ARROW_WIDGETS = '[role=radiogroup], [role=tablist], [role=feed], [data-reads=file]';
/** In these lists, all keys without Ctrl or Cmd belong to the list (see `ui/desktop/rowList`). */
const ROWS = '[data-row-of], [data-rows]';

function isForWidget(target: EventTarget | null, { key, metaOrCtrl }: KeyboardShortcut): boolean {
  // An open dialog gets all keys, even if the focus is outside, for example after a press on the dialog's
  // title.
  if (isModalOpen()) return true;
  const widgets = [WIDGETS];
  if (key.startsWith('arrow')) widgets.push(ARROW_WIDGETS);
  if (!metaOrCtrl) widgets.push(ROWS);
  return target instanceof Element && !!target.closest(widgets.join());
}

/**
 * Calls the latest handler when the shortcut is pressed. The phone has no shortcuts. A desktop page stays mounted after
 * it was left, so it passes `useIsFocused()` for `enabled`.
 */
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
      if (shortcut.ignoreWidgets && isForWidget(event.target, shortcut)) return;
      if (shortcut.isMeant?.() === false) return;
      event.preventDefault();
      handler();
    }
    // In the capture phase, because text fields stop the propagation of their key presses.
    document.addEventListener('keydown', answer, true);
    return () => document.removeEventListener('keydown', answer, true);
  }, [enabled, latest]);
}
