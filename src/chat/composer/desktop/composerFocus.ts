const CONTROLS =
  'button, a, input, textarea, select, summary, [role="button"], [role="menu"], [role="menuitem"], [role="combobox"], [contenteditable="true"]';

/** Whether a press on this part of a composer's card meets no control. */
export const isBlankArea = (target: EventTarget | null): boolean =>
  !!(target as Partial<Element> | null)?.closest && !(target as Element).closest(CONTROLS);

/** A press beside the text, but inside its card, puts the cursor into it. */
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
