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

/** Tells at once, and on every move of the focus, whether the input has it. Returns its own end. */
export function observeDesktopComposerInputFocus(
  input: unknown,
  listener: (focused: boolean) => void,
  page: Pick<Document, 'activeElement' | 'addEventListener' | 'removeEventListener'> = document,
): () => void {
  const onFocusIn = ({ target }: Event) => listener(target === input);
  const onFocusOut = ({ target }: Event) => {
    if (target === input) listener(false);
  };
  listener(page.activeElement === input);
  page.addEventListener('focusin', onFocusIn);
  page.addEventListener('focusout', onFocusOut);
  return () => {
    page.removeEventListener('focusin', onFocusIn);
    page.removeEventListener('focusout', onFocusOut);
  };
}
