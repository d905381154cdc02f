import { type RefObject, useEffect, useMemo, useRef } from 'react';
import type { TextInput } from 'react-native';
import { isFocusFree } from '@/platform/modal/focusLayers';

export interface Opening {
  /** Grows each time that the person turns to the conversation; null while they mean another one. */
  turn: number | null;
  /** Whether they have pressed anything since. */
  hasPressed(): boolean;
}

/** Follows the opening of a conversation, which may load for long. */
export function useOpening(turn: number | null): Opening {
  const hasPressed = useRef(false);
  useEffect(() => {
    if (turn === null) return;
    hasPressed.current = false;
    const note = () => {
      hasPressed.current = true;
    };
    const presses = ['keydown', 'pointerdown'];
    for (const press of presses) document.addEventListener(press, note, true);
    return () => {
      for (const press of presses) document.removeEventListener(press, note, true);
    };
  }, [turn]);
  return useMemo(() => ({ turn, hasPressed: () => hasPressed.current }), [turn]);
}

/**
 * Whoever opens a conversation can write at once. Somebody who has pressed something while it was
 * loading keeps the focus where it is. `isPassing` tells that they only look through conversations.
 */
export function useFocusOnOpening(
  field: RefObject<TextInput | null>,
  { turn, hasPressed }: Opening,
  isPassing?: () => boolean,
): void {
  useEffect(() => {
    if (turn === null || isPassing?.()) return;
    const timer = setTimeout(() => {
      if (document.querySelector('[aria-modal=true]')) return;
      if (isFocusFree() || !hasPressed()) field.current?.focus();
    });
    return () => clearTimeout(timer);
  }, [field, turn, hasPressed, isPassing]);
}
