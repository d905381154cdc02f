let isStepping = false;

/**
 * Whether the person is stepping through the sessions with the keyboard. During this time, no text field may
 * take the focus, because it would receive the next key. The stepping ends with a click. A click inside an
 * iframe does not reach this page, so an iframe with the focus also ends the stepping.
 */
export const isSteppingByKey = (): boolean =>
  isStepping && !(document.activeElement instanceof HTMLIFrameElement);

export function startSteppingByKey(): void {
  if (isStepping) return;
  isStepping = true;
  const end = () => {
    isStepping = false;
  };
  document.addEventListener('pointerdown', end, { capture: true, once: true });
}
