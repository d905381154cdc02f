import { listen } from '@/chat-page/page/dom';

export interface Point {
  x: number;
  y: number;
}

/** Is told what happens to a touch after its start. */
export interface TouchFollower {
  move?: (point: Point) => void;
  /** The finger was lifted ("touchend"), or the system took the touch ("touchcancel"). */
  end?: (event: TouchEvent, point: Point) => void;
}

/**
 * Follows each touch with listeners on the element where it began, and not on `root`. If the page removes
 * this element from the document during the touch, the touch's events don't reach `root` any more.
 */
export function watchTouches(
  root: EventTarget,
  start: (target: Element, point: Point) => TouchFollower | undefined,
): void {
  const begin = (event: Event) => {
    const { target, changedTouches } = event as TouchEvent;
    const finger = changedTouches[0];
    if (!finger || !(target instanceof Element)) return;
    const follower = start(target, pointOf(finger));
    if (!follower) return;

    const follow = (later: Event) => {
      const touches = [...(later as TouchEvent).changedTouches];
      const same = touches.find(({ identifier }) => identifier === finger.identifier);
      if (!same) return;
      if (later.type === 'touchmove') return follower.move?.(pointOf(same));
      stopMoving();
      stopEnding();
      follower.end?.(later as TouchEvent, pointOf(same));
    };
    const stopMoving = listen(target, ['touchmove'], follow, { passive: true });
    const stopEnding = listen(target, ['touchend', 'touchcancel'], follow, { passive: false });
  };
  root.addEventListener('touchstart', begin, { passive: true });
}

const PRESS_SLOP_PX = 10;

/** Whether a finger has moved too far for its touch to be a press. */
export const strayed = (from: Point, to: Point): boolean =>
  Math.abs(to.x - from.x) > PRESS_SLOP_PX || Math.abs(to.y - from.y) > PRESS_SLOP_PX;

const pointOf = (touch: Touch): Point => ({ x: touch.clientX, y: touch.clientY });
