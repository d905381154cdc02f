import { restoreWebModalFocus } from '@/platform/modal/webModalFocus';

/** What is drawn under a test id, by which one part of the window finds a control of another. */
export const elementWithTestId = (testID: string): HTMLElement | null =>
  document.querySelector(`[data-testid="${CSS.escape(testID)}"]`);

/** Moves the focus to the first of these that the next frame shows. The result calls it off. */
export function focusTestId(...testIDs: string[]): () => void {
  const frame = requestAnimationFrame(() => {
    testIDs.some((testID) => restoreWebModalFocus(elementWithTestId(testID)));
  });
  return () => cancelAnimationFrame(frame);
}
