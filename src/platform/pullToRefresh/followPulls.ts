/** A movement of less than this many pixels is still a press. */
const SLACK = 10;

/**
 * Reports how far a finger or the mouse pulls the content down while the frame's first child is scrolled to
 * its top. Listens to touch events, because a browser cancels pointer events when it might scroll.
 */
export function followPulls(
  frame: HTMLElement,
  onMove: (distance: number) => void,
  onRelease: (distance: number) => void,
): () => void {
  const listening = new AbortController();
  const options = { signal: listening.signal, capture: true, passive: true };
  let origin: { x: number; y: number } | undefined;
  let distance = 0;
  let hasPulled = false;

  const pointOf = (event: MouseEvent | TouchEvent) => {
    const point = 'touches' in event ? event.touches[0] : event;
    return point && { x: point.clientX, y: point.clientY };
  };

  function begin(event: MouseEvent | TouchEvent) {
    const isAtTop = (frame.firstElementChild?.scrollTop ?? 0) <= 0;
    const isInField = (event.target as Element).matches('input, textarea');
    const isOtherButton = 'button' in event && event.button !== 0;
    origin = isAtTop && !isInField && !isOtherButton ? pointOf(event) : undefined;
    distance = 0;
    hasPulled = false;
  }

  function move(event: MouseEvent | TouchEvent) {
    const point = pointOf(event);
    if (!origin || !point) return;
    const [across, down] = [Math.abs(point.x - origin.x), point.y - origin.y];
    if (!hasPulled) {
      if (Math.hypot(across, down) < SLACK) return;
      if (down < across) {
        origin = undefined;
        return;
      }
      hasPulled = true;
    }
    // A pull with the mouse would otherwise select text.
    getSelection()?.removeAllRanges();
    distance = Math.max(down, 0);
    onMove(distance);
  }

  function end({ type }: Event) {
    if (origin && hasPulled) onRelease(type === 'touchcancel' ? 0 : distance);
    origin = undefined;
    // A browser may report a click right after a pull with the mouse. `hasPulled` stays true until then, so
    // that this click presses nothing.
    setTimeout(() => {
      hasPulled = false;
    });
  }

  frame.addEventListener('touchstart', begin, options);
  frame.addEventListener('touchmove', move, options);
  frame.addEventListener('touchend', end, options);
  frame.addEventListener('touchcancel', end, options);
  frame.addEventListener('mousedown', begin, options);
  window.addEventListener('mousemove', move, options);
  window.addEventListener('mouseup', end, options);
  frame.addEventListener('click', (event) => hasPulled && event.stopPropagation(), options);
  return () => listening.abort();
}
