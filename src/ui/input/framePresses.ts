import type { KeyPress } from '@/model/screen/keyboardShortcut';
import { hasKeyboard } from './keyboard';

/** A frame keeps its presses to itself. These repeat them for the page around it. */

const isInFrame = (): boolean => document.activeElement instanceof HTMLIFrameElement;

/** False when somebody has answered. */
const repeat = (event: Event): boolean => !!document.activeElement?.dispatchEvent(event);
const anew = { bubbles: true, cancelable: true };

/** Whoever answers a letter by giving a field the focus gets it written there, as by a browser. */
export function repeatKeyPress(press: KeyPress): void {
  if (!hasKeyboard) return;
  const isFirst = isInFrame();
  if (isFirst && !repeat(new KeyboardEvent('keydown', { ...press, ...anew }))) return;
  if (press.key.length === 1 && !press.metaKey && !press.ctrlKey) write(press.key, isFirst);
}

export function repeatButtonPress(): void {
  if (hasKeyboard && isInFrame()) repeat(new MouseEvent('mousedown', { ...anew, detail: 1 }));
}

/** Where the letters from the frame end. */
let end = 0;

/**
 * The frame hears some more letters before the focus has left it. The field may have got later ones by
 * then, which stay behind them.
 */
function write(letter: string, isFirst: boolean): void {
  const field = document.activeElement;
  if (!(field instanceof HTMLTextAreaElement)) return;
  const cursor = field.selectionEnd;
  if (!isFirst) field.setSelectionRange(end, end);
  document.execCommand('insertText', false, letter);
  end = field.selectionEnd;
  if (!isFirst) field.setSelectionRange(cursor + 1, cursor + 1);
}
