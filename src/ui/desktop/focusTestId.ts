import { restoreWebModalFocus } from '@/platform/modal/webModalFocus';

/**
 * What is drawn under a test id, by which one part of the window finds a control of another. A page
 * that is covered may still hold one of the same name.
 */
export function elementWithTestId(testID: string): HTMLElement | null {
  const named = document.querySelectorAll<HTMLElement>(`[data-testid="${CSS.escape(testID)}"]`);
  return [...named].find((element) => element.checkVisibility()) ?? null;
}

/** Moves the focus to the first of these that the next frame shows. The result calls it off. */
export function focusTestId(...testIDs: string[]): () => void {
  const frame = requestAnimationFrame(() => {
    testIDs.some((testID) => restoreWebModalFocus(elementWithTestId(testID)));
  });
  return () => cancelAnimationFrame(frame);
}
