/** Moves the screen reader to a view that is on screen; in a browser it follows the focus. */
export function focusForScreenReader(view: object | null): void {
  if (view instanceof HTMLElement) view.focus({ preventScroll: true });
}

/** How a button that stays pressed says so. */
export const pressedState = (isPressed: boolean | undefined) => ({ 'aria-pressed': isPressed });
