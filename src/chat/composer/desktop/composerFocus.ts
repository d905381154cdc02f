const CONTROLS =
  'button, a, input, textarea, select, summary, [role="button"], [role="menu"], [role="menuitem"], [role="combobox"], [contenteditable="true"]';

/** Whether the element is outside all controls, so that a press on it does nothing by itself. */
export const isBlankArea = (target: EventTarget | null): boolean =>
  !!(target as Partial<Element> | null)?.closest && !(target as Element).closest(CONTROLS);

/** Focuses the text field when the person presses an empty part of its card. */
export function focusDesktopComposerBlankArea(
  event: Pick<MouseEvent, 'button' | 'target' | 'preventDefault'>,
  focus: () => void,
): void {
  if (event.button !== 0 || !isBlankArea(event.target)) return;
  event.preventDefault();
  focus();
}

/** Whether the focus came by the keyboard. */
export function isDesktopComposerFocusVisible(element: unknown): boolean {
  return (element as Partial<Element> | null)?.matches?.(':focus-visible') ?? false;
}
