let isWalking = false;

/**
 * Somebody looks through the sessions by key: no text field may take the next one. A press in a frame is
 * heard there alone, but it gives the frame the focus.
 */
export const isWalkingByKey = (): boolean =>
  isWalking && !(document.activeElement instanceof HTMLIFrameElement);

/** The walk lasts until the pointer is used again. */
export function noteWalkByKey(): void {
  if (isWalking) return;
  isWalking = true;
  const end = () => {
    isWalking = false;
  };
  document.addEventListener('pointerdown', end, { capture: true, once: true });
}
