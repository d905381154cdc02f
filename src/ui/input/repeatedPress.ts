import type { GestureResponderEvent } from 'react-native';
import { hasPage } from '@/platform/browserPage';

/**
 * Some people press twice without looking. If the first press makes a row disappear, the second one meets what has moved
 * to its place. The row may stay until its machine has answered, so the second press may come as late as this.
 */
const REPEATED_WITHIN_MS = 1500;
/** Two presses that are nearer to each other were aimed at the same place. This is the height of a button. */
const SAME_PLACE = 44;

const pressBegins = hasPage ? 'onPointerDown' : 'onTouchStart';

let lastPress = { pageX: 0, pageY: 0, time: Number.NEGATIVE_INFINITY };

/** Props of the app's outermost view, which notes the last press. */
export const notesPresses = {
  [pressBegins]({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) {
    // In a browser, a screen reader presses every control at 0, 0.
    if (pageX || pageY) lastPress = { pageX, pageY, time: performance.now() };
  },
};

/** To be called when a screen opens. The press that has opened it must not make the first press on it a repeated one. */
export function forgetPress(): void {
  lastPress.time = Number.NEGATIVE_INFINITY;
}

/** Props of a view whose own presses are not noted, so that its buttons can be pressed one after the other. */
export const notesNoPresses = {
  [pressBegins]: (event: GestureResponderEvent) => event.stopPropagation(),
};

/**
 * Whether the person has just pressed something else at the same place. A button that could do harm ignores such a
 * press. It must be in a view with `notesNoPresses`. A key press has no place, and is never a repeated one.
 */
export const isRepeatedPress = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) =>
  performance.now() < lastPress.time + REPEATED_WITHIN_MS &&
  Math.hypot(pageX - lastPress.pageX, pageY - lastPress.pageY) < SAME_PLACE;
