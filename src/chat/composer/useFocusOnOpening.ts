import { type RefObject, useEffect, useMemo, useRef } from 'react';
import type { TextInput } from 'react-native';
import { isFocusFree } from '@/platform/modal/focusLayers';

export interface Opening {
  /** Grows each time that the person opens the conversation. Null while another conversation is chosen. */
  count: number | null;
  /** Whether the person has pressed a key or the mouse since the conversation was last opened. */
  hasPressed(): boolean;
}

/** Notes whether the person presses anything while a conversation opens, because this may take long. */
export function useOpening(count: number | null): Opening {
  const hasPressed = useRef(false);
  useEffect(() => {
    if (count === null) return;
    hasPressed.current = false;
    const note = () => {
      hasPressed.current = true;
    };
    const presses = ['keydown', 'pointerdown'];
    for (const press of presses) document.addEventListener(press, note, true);
    return () => {
      for (const press of presses) document.removeEventListener(press, note, true);
    };
  }, [count]);
  return useMemo(() => ({ count, hasPressed: () => hasPressed.current }), [count]);
}

/**
 * Puts the cursor into the composer when a conversation opens. If the person has pressed anything since the
 * opening, a focused control keeps the focus. Nothing happens while the person only browses through the
 * conversations (`isPassing`).
 */
export function useFocusOnOpening(
  field: RefObject<TextInput | null>,
  { count, hasPressed }: Opening,
  isPassing?: () => boolean,
): void {
  useEffect(() => {
    if (count === null || isPassing?.()) return;
    const timer = setTimeout(() => {
      if (document.querySelector('[aria-modal=true]')) return;
      if (isFocusFree() || !hasPressed()) field.current?.focus();
    });
    return () => clearTimeout(timer);
  }, [field, count, hasPressed, isPassing]);
}
