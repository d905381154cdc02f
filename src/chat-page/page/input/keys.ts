import { post } from '@/chat-page/page/bridge';
import { closest } from '@/chat-page/page/dom';
import { APP_SHORTCUTS, isTyped, matchesShortcut } from '@/model/screen/keyboardShortcut';

/** Within this time after a typed letter, the focus has moved from the page to the composer. */
const LEAVING_MS = 300;

/** Reports key presses in the page and the selected text to the app, which sees neither by itself. */
export function watchKeys(selectedText: () => string): void {
  const postSelection = () => post({ type: 'selection', text: selectedText() });
  addEventListener('blur', postSelection);

  document.addEventListener('mouseup', ({ target, detail }) => {
    // After a press by mouse, the app moves the focus back to the composer. The focus stays here after a
    // screen reader's press, whose `detail` is 0, and while text is selected, since it may be copied next.
    const movesFocus = detail > 0 && document.getSelection()?.isCollapsed;
    if (movesFocus && closest(target, 'button')) post({ type: 'buttonPress' });
  });

  let typedAt = Number.NEGATIVE_INFINITY;
  document.addEventListener('keydown', (event) => {
    const { key, metaKey, ctrlKey, shiftKey, altKey, timeStamp } = event;
    if (isTyped(event)) typedAt = timeStamp;
    // A letter moves the focus to the composer. A space right after it belongs to the same text.
    const isText = isTyped(event) || (key === ' ' && timeStamp - typedAt < LEAVING_MS);
    // Other keys are left to the browser: they scroll the conversation or move the focus in it.
    if (key !== 'Escape' && !isText && (key.length > 1 || !(metaKey || ctrlKey))) return;
    const isForApp = Object.values(APP_SHORTCUTS).some((one) => matchesShortcut(event, one));
    if (isText || isForApp) event.preventDefault();
    if (matchesShortcut(event, APP_SHORTCUTS.copy)) postSelection();
    post({ type: 'keyPress', press: { key, metaKey, ctrlKey, shiftKey, altKey } });
  });
}
