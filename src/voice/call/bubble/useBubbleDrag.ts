import { useLayoutEffect, useMemo, useRef } from 'react';
import { Animated, PanResponder, type PanResponderGestureState } from 'react-native';
import { useLatest } from '@/ui/useLatest';
import {
  clampVoiceChiefOverlayPosition,
  getDefaultVoiceChiefOverlayPosition,
  type Position,
  type Size,
  snapVoiceChiefOverlayPosition,
} from './overlayGeometry';

/** A finger that moves no further than this many pixels is tapping, not dragging. */
const SLOP = 3;

/**
 * The screen and each modal have a bubble of their own. All share this position, so that they look like one.
 */
const position = new Animated.ValueXY();
/** The stored position to which the bubble is still gliding after a drag. */
let springsTo: Position | undefined;

/** Moves the bubble without drawing it again, and stores its place once, when the finger lifts. */
export function useBubbleDrag(
  window: Size,
  stored: Position | undefined,
  store: (position: Position) => void,
) {
  const { x, y } = stored
    ? clampVoiceChiefOverlayPosition(stored, window)
    : getDefaultVoiceChiefOverlayPosition(window);
  const isDragged = useRef(false);
  const latestWindow = useLatest(window);

  useLayoutEffect(() => {
    if (stored && (stored.x !== x || stored.y !== y)) store({ x, y });
    // Doesn't interrupt a bubble that is gliding to the stored position.
    if (!stored || springsTo !== stored || stored.x !== x) position.setValue({ x, y });
  }, [stored, x, y, store]);

  const { panHandlers } = useMemo(() => {
    let origin = { x: 0, y: 0 };
    const clamped = ({ dx, dy }: PanResponderGestureState) =>
      clampVoiceChiefOverlayPosition({ x: origin.x + dx, y: origin.y + dy }, latestWindow());
    function drop(at: Position) {
      store(at);
      // In a browser, the click at the end of a drag comes after the release, and must still be ignored.
      setTimeout(() => {
        isDragged.current = false;
      });
    }
    return PanResponder.create({
      onMoveShouldSetPanResponderCapture: (_, { dx, dy }) =>
        Math.abs(dx) > SLOP || Math.abs(dy) > SLOP,
      onPanResponderGrant() {
        isDragged.current = true;
        position.stopAnimation((at) => {
          origin = at;
        });
      },
      onPanResponderMove: (_, gesture) => position.setValue(clamped(gesture)),
      onPanResponderTerminationRequest: () => false,
      onPanResponderRelease(_, gesture) {
        const toValue = snapVoiceChiefOverlayPosition(clamped(gesture), latestWindow());
        springsTo = toValue;
        drop(toValue);
        Animated.spring(position, { toValue, bounciness: 4, useNativeDriver: false }).start(() => {
          springsTo = undefined;
        });
      },
      onPanResponderTerminate: (_, gesture) => drop(clamped(gesture)),
    });
  }, [store, latestWindow]);

  return { position, panHandlers, isDragged };
}
