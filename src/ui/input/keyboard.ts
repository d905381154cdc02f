import type { KeyPress } from '@/model/screen/keyboardShortcut';
import { surface } from '@/platform/surface';

/** False on the phone, where the hooks for shortcuts and for the focus do nothing. */
export const hasKeyboard = surface !== 'phone' && typeof document !== 'undefined';

/** A frame keeps its key presses to itself. This repeats one for the page around it. */
export const repeatKeyPress = (press: KeyPress): unknown =>
  hasKeyboard && document.dispatchEvent(new KeyboardEvent('keydown', press));

export function isEditable(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    (target.isContentEditable || target.matches('input, select, textarea'))
  );
}
