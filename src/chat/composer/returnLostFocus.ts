import { isFocusFree } from '@/platform/modal/focusLayers';
import { DOUBLE_TAP_MS } from '@/ui/time/useSettled';
import { closest } from './pageConversations';

/**
 * Props of a part of the conversation in which buttons disappear when they are pressed, for example because this
 * answers a question.
 */
export const losesButtons = { dataSet: { losesButtons: 'true' } };
const LOSES_BUTTONS = '[data-loses-buttons]';

/**
 * Finds a new place for the focus when its button disappears, by calling `focusComposer`. If the button was only
 * disabled, as during a request, it gets the focus back afterwards, so that the person can press it again. Nothing
 * happens if the person has turned to something else meanwhile, or while `isBusy`.
 */
export function returnLostFocus(
  view: HTMLElement,
  focusComposer: () => void,
  isBusy: () => boolean,
  signal: AbortSignal,
): void {
  /** The button that has the focus, or has lost it without the person's doing. */
  let button: HTMLElement | null = null;
  /** When the focus was moved to the composer. 0 as soon as the person has moved it on. */
  let movedAt = 0;
  /** When the last key was pressed. A held key counts once. */
  let pressedAt = 0;

  function noteFocus({ target }: FocusEvent): void {
    movedAt = 0;
    const part = closest(target, LOSES_BUTTONS);
    button = part && view.contains(part) ? closest(target, 'button') : null;
  }

  /** `detail` is 0 if a screen reader has pressed the button, which then keeps the focus. */
  function noteMouse({ detail }: MouseEvent): void {
    if (detail > 0) button = null;
  }

  function restore(): void {
    if (!button || signal.aborted || !isFocusFree() || isBusy()) return;
    if (button.isConnected) {
      if (!button.matches(':disabled')) button.focus();
      return;
    }
    focusComposer();
    movedAt = performance.now();
  }

  /** Ignores an Enter that was meant for the button. In the composer it would send an unfinished message. */
  function ignoreLateEnter(event: KeyboardEvent): void {
    const { key, repeat, timeStamp } = event;
    if (!repeat) pressedAt = timeStamp;
    const isLate = repeat ? pressedAt < movedAt : timeStamp - movedAt < DOUBLE_TAP_MS;
    if (key !== 'Enter' || !isLate) return;
    event.preventDefault();
    event.stopPropagation();
  }

  // Waits for the next frame, because a disabled button loses the focus only then, and a closing menu has given the
  // focus back by then.
  const changes = new MutationObserver(() => button && requestAnimationFrame(restore));
  changes.observe(view, { childList: true, subtree: true, attributeFilter: ['disabled'] });
  signal.addEventListener('abort', () => changes.disconnect());
  document.addEventListener('focusin', noteFocus, { signal });
  document.addEventListener('mousedown', noteMouse, { signal });
  document.addEventListener('keydown', ignoreLateEnter, { signal, capture: true });
}
