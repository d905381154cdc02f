import { type RefObject, useEffect } from 'react';
import type { TextInput } from 'react-native';
import type { RoomComposerModel, RoomComposerState } from './roomComposerModel';

/** Puts the cursor where the composer's state says, once. After that, the person can move it. */
export function usePlacedCursor(
  input: RefObject<TextInput | null>,
  selection: RoomComposerState['selection'],
  composer: RoomComposerModel,
): void {
  useEffect(() => {
    if (!selection) return;
    input.current?.focus();
    const frame = requestAnimationFrame(composer.cursorPlaced);
    return () => cancelAnimationFrame(frame);
  }, [selection, input, composer]);
}
