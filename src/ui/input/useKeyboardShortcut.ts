import { useEffect } from 'react';
import {
  isForInputMethod,
  type KeyboardShortcut,
  matchesShortcut,
} from '@/model/screen/keyboardShortcut';
import { isModalOpen } from '@/platform/modal/focusLayers';
import { useLatest } from '@/ui/useLatest';
import { hasKeyboard, isEditable } from './keyboard';

const WIDGETS = '[role=menu], [role=listbox], [role=dialog]';
/** Only the arrows mean something to them. */
const ARROW_WIDGETS = '[role=radiogroup], [role=tablist], [role=feed], [data-reads=file]';
/** See `ui/desktop/rowList`. */
const ROWS = '[data-row-of], [data-rows]';

function isForWidget(target: EventTarget | null, { key, metaOrCtrl }: KeyboardShortcut): boolean {
  // After a press on a dialog's title, the focus is on what surrounds the dialog.
  if (isModalOpen()) return true;
  const widgets = [WIDGETS];
  if (key.startsWith('arrow')) widgets.push(ARROW_WIDGETS);
  if (!metaOrCtrl) widgets.push(ROWS);
  return target instanceof Element && !!target.closest(widgets.join());
}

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
      if (shortcut.ignoreWidgets && isForWidget(event.target, shortcut)) return;
      if (shortcut.isMeant?.() === false) return;
      event.preventDefault();
      handler();
    }
    // On the way down, because text fields keep their key presses to themselves.
    document.addEventListener('keydown', answer, true);
    return () => document.removeEventListener('keydown', answer, true);
  }, [enabled, latest]);
}
