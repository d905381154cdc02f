import type { KeyPress } from '@/model/screen/keyboardShortcut';
import { surface } from '@/platform/surface';

/** False on the phone, where the hooks for shortcuts and for the focus do nothing. */
export const hasKeyboard = surface !== 'phone' && typeof document !== 'undefined';

/** On the frame, unless the focus has already moved on from there. */
function repeat(event: Event): boolean {
  const { activeElement } = document;
  return (activeElement instanceof HTMLIFrameElement ? activeElement : document).dispatchEvent(
    event,
  );
}

/**
 * A frame keeps its key presses to itself. This repeats one for the page around it, and writes the letter
 * where a browser would write it: into the field that has the focus by then.
 */
export function repeatKeyPress(press: KeyPress): void {
  if (!hasKeyboard) return;
  const isUnanswered = repeat(
    new KeyboardEvent('keydown', { ...press, bubbles: true, cancelable: true }),
  );
  const isText = press.key.length === 1 && !press.metaKey && !press.ctrlKey;
  if (isUnanswered && isText && isEditable(document.activeElement)) {
    document.execCommand('insertText', false, press.key);
  }
}

/** The same for a press on a button in a frame. */
export function repeatButtonPress(): void {
  if (hasKeyboard) repeat(new MouseEvent('mousedown', { bubbles: true, cancelable: true }));
}

export function isEditable(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    (target.isContentEditable || target.matches('input, select, textarea'))
  );
}
