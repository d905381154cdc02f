import type { KeyPress } from '@/model/screen/keyboardShortcut';
import { hasKeyboard } from './keyboard';

/**
 * Keys and buttons that are pressed inside an iframe don't reach the page around it. These functions repeat
 * the presses there.
 */

const isInFrame = (): boolean => document.activeElement instanceof HTMLIFrameElement;

/** False when a listener has called `preventDefault`. */
const repeat = (event: Event): boolean => !!document.activeElement?.dispatchEvent(event);
const anew = { bubbles: true, cancelable: true };

/**
 * A listener may move the focus to a text field when a letter is pressed. The letter is then typed into
 * this field, as a browser does after a real press.
 */
export function repeatKeyPress(press: KeyPress): void {
  if (!hasKeyboard) return;
  const isFirst = isInFrame();
  if (isFirst && !repeat(new KeyboardEvent('keydown', { ...press, ...anew }))) return;
  if (press.key.length === 1 && !press.metaKey && !press.ctrlKey) write(press.key, isFirst);
}

export function repeatButtonPress(): void {
  if (hasKeyboard && isInFrame()) repeat(new MouseEvent('mousedown', { ...anew, detail: 1 }));
}

/** The position in the field behind the last letter from the frame. */
let endOfFrameText = 0;

/**
 * The frame still gets a few letters before the focus has moved to the field. They are inserted in front of
 * later letters, which the field may already have got itself.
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
