/** Moves the screen reader to a view that is on screen; in a browser it follows the focus. */
export function focusForScreenReader(view: object | null): void {
  if (view instanceof HTMLElement) view.focus({ preventScroll: true });
}

/**
 * For what opens above its button: a phone's screen reader goes from top to bottom, and would be past
 * it. A browser's goes by the document, where it can stand behind the button.
 */
export function leadScreenReaderTo(_view: object | null): void {}

/** How a button that stays pressed says so. */
export const pressedState = (isPressed: boolean | undefined) => ({ 'aria-pressed': isPressed });
