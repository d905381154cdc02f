import type { KeyPress } from '@/model/screen/keyboardShortcut';
import { hasKeyboard } from './keyboard';

/**
 * When a key or a mouse button is pressed inside an iframe, the page around the iframe gets no event. These
 * functions create the missing events there.
 */

const isInFrame = (): boolean => document.activeElement instanceof HTMLIFrameElement;

/** Returns false if a listener has called `preventDefault`. */
const repeat = (event: Event): boolean => !!document.activeElement?.dispatchEvent(event);
const eventOptions = { bubbles: true, cancelable: true };

/**
 * Creates the event of a key press. If a listener then moves the focus from the iframe to a text field, the
 * letter is written into this field, as a browser does after a real press.
 */
export function repeatKeyPress(press: KeyPress): void {
  if (!hasKeyboard) return;
  // Once a letter has moved the focus to a field, the later letters need no event.
  const isFirst = isInFrame();
  if (isFirst && !repeat(new KeyboardEvent('keydown', { ...press, ...eventOptions }))) return;
  if (press.key.length === 1 && !press.metaKey && !press.ctrlKey) write(press.key, isFirst);
}

/**
 * Calls back when the focus moves into an iframe, as it does after a press there. In this page, the browser
 * only reports that the window has lost the focus.
 */
export function onFrameFocus(callBack: (frame: HTMLIFrameElement) => void): void {
  const report = () => {
    const { activeElement } = document;
    if (activeElement instanceof HTMLIFrameElement) callBack(activeElement);
  };
  // Firefox moves the focus into the iframe only after this event.
  window.addEventListener('blur', () => setTimeout(report));
}

export function repeatButtonPress(): void {
  // With `detail: 0`, listeners would take the press for one by a screen reader.
  if (hasKeyboard && isInFrame())
    repeat(new MouseEvent('mousedown', { ...eventOptions, detail: 1 }));
}

/** The element that got the first letter from the iframe, or the iframe itself if no field took the letter. */
let receiver: Element | null = null;
/** The position in the field after the last letter that came from the iframe. */
let endOfFrameText = 0;

/**
 * Writes a letter into the field that has the focus. A fast typist presses a few more keys in the iframe
 * before the focus has moved to the field. These later letters are inserted before those that were already
 * typed in the field itself. If the person has moved to another field meanwhile, they are dropped.
 */
function write(letter: string, isFirst: boolean): void {
  const field = document.activeElement;
  if (isFirst) receiver = field;
  if (!(field instanceof HTMLTextAreaElement) || field !== receiver) return;
  const cursor = field.selectionEnd;
  if (!isFirst) field.setSelectionRange(endOfFrameText, endOfFrameText);
  document.execCommand('insertText', false, letter);
  endOfFrameText = field.selectionEnd;
  if (!isFirst) field.setSelectionRange(cursor + 1, cursor + 1);
}
