let isWalking = false;

/**
 * True while the person steps through the sessions with the keyboard. No text field may take the
 * focus then, or it would get the next key. A click ends this. Clicks inside an iframe are not
 * heard here, but they give the iframe the focus.
 */
export const isWalkingByKey = (): boolean =>
  isWalking && !(document.activeElement instanceof HTMLIFrameElement);

/** Lasts until the next click. */
export function noteWalkByKey(): void {
  if (isWalking) return;
  isWalking = true;
  const end = () => {
    isWalking = false;
  };
  document.addEventListener('pointerdown', end, { capture: true, once: true });
}
