const CONTROLS =
  'button, a, input, textarea, select, summary, [role="button"], [role="menu"], [role="menuitem"], [role="combobox"], [contenteditable="true"]';

/** A press beside the text, but inside its card, puts the cursor into it. */
export function focusDesktopComposerBlankArea(
  event: Pick<MouseEvent, 'button' | 'target' | 'preventDefault'>,
  focus: () => void,
): void {
  const target = event.target as Partial<Element> | null;
  if (event.button !== 0 || !target?.closest || target.closest(CONTROLS)) return;
  event.preventDefault();
  focus();
}

/** Whether the focus came by the keyboard. */
export function isDesktopComposerFocusVisible(element: unknown): boolean {
  return (element as Partial<Element> | null)?.matches?.(':focus-visible') ?? false;
}
