function answerNextTouch(event: TouchEvent): void {
  document.removeEventListener('touchstart', answerNextTouch, true);
  document.removeEventListener('touchend', answerNextTouch, true);
  if (event.type === 'touchend' && event.cancelable) event.preventDefault();
}

/**
 * For the moment in which a modal opens, perhaps by a long press, with the finger still down. When the
 * finger is lifted, the browser would click whatever the modal shows there.
 */
export function ignoreHeldFinger(): void {
  document.addEventListener('touchstart', answerNextTouch, true);
  document.addEventListener('touchend', answerNextTouch, true);
}
