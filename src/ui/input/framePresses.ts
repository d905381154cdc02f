import type { KeyPress } from '@/model/screen/keyboardShortcut';
import { hasKeyboard } from './keyboard';

/**
 * The page around an iframe gets no events for keys and buttons that are pressed inside the iframe. These
 * functions create the same events in the page.
 */

const isInFrame = (): boolean => document.activeElement instanceof HTMLIFrameElement;

/** Returns false if a listener has called `preventDefault`. */
const repeat = (event: Event): boolean => !!document.activeElement?.dispatchEvent(event);
const eventOptions = { bubbles: true, cancelable: true };

/**
 * A listener may move the focus to a text field when a letter is pressed. The letter is then typed into
 * this field, as a browser does after a real press.
 */
export function repeatKeyPress(press: KeyPress): void {
  if (!hasKeyboard) return;
  const isFirst = isInFrame();
  if (isFirst && !repeat(new KeyboardEvent('keydown', { ...press, ...eventOptions }))) return;
  if (press.key.length === 1 && !press.metaKey && !press.ctrlKey) write(press.key, isFirst);
}

export function repeatButtonPress(): void {
  if (hasKeyboard && isInFrame())
    repeat(new MouseEvent('mousedown', { ...eventOptions, detail: 1 }));
}

/** The position in the field after the last letter that came from the iframe. */
let endOfFrameText = 0;

/**
 * A fast typist presses a few more keys in the iframe before the focus has moved to the field. These
 * letters are inserted before those that were already typed in the field itself.
 */
function write(letter: string, isFirst: boolean): void {
  const field = document.activeElement;
  if (!(field instanceof HTMLTextAreaElement)) return;
  const cursor = field.selectionEnd;
  if (!isFirst) field.setSelectionRange(endOfFrameText, endOfFrameText);
  document.execCommand('insertText', false, letter);
  endOfFrameText = field.selectionEnd;
  if (!isFirst) field.setSelectionRange(cursor + 1, cursor + 1);
}
