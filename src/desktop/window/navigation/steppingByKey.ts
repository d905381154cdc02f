let isStepping = false;

/**
 * Whether the person is stepping through the sessions with the keyboard. No text field may take the
 * focus then, or it would receive the next key. This ends with a click. A click inside an iframe
 * does not reach this page, but gives the iframe the focus.
 */
export const isSteppingByKey = (): boolean =>
  isStepping && !(document.activeElement instanceof HTMLIFrameElement);

/** From now until the next click, the person is stepping through the sessions. */
export function startSteppingByKey(): void {
  if (isStepping) return;
  isStepping = true;
  const end = () => {
    isStepping = false;
  };
  document.addEventListener('pointerdown', end, { capture: true, once: true });
}
