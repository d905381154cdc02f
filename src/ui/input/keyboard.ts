import type { KeyPress } from '@/model/screen/keyboardShortcut';
import { surface } from '@/platform/surface';

/** The phone has its own way back and its own focus; there the hooks for keys rest. */
export const hasKeyboard = surface !== 'phone' && typeof document !== 'undefined';

/** As if the keys had been pressed outside the frame that had the focus. */
export const repeatKeyPress = (press: KeyPress): unknown =>
  hasKeyboard && document.dispatchEvent(new KeyboardEvent('keydown', press));

export function isEditable(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    (target.isContentEditable || target.matches('input, select, textarea'))
  );
}

/** Safari ends the composition before it reports the key that confirmed it, and marks that key so. */
const PROCESSED_BY_INPUT_METHOD = 229;

/** While Chinese is being typed, Enter, Escape and the arrows are not meant for the app. */
export const isForInputMethod = (
  key: Partial<Pick<KeyboardEvent, 'isComposing' | 'keyCode'>>,
): boolean => !!key.isComposing || key.keyCode === PROCESSED_BY_INPUT_METHOD;
