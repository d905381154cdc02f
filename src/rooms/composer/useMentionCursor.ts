import { type RefObject, useEffect } from 'react';
import type { TextInput } from 'react-native';
import { usePresence } from '@/ui/modal/usePresence';
import type { RoomComposerModel, RoomComposerState } from './roomComposerModel';

/**
 * Puts the cursor behind a new mention once the picker has gone: one that is still leaving would take
 * the focus back, and a browser forget the cursor.
 */
export function useMentionCursor(
  input: RefObject<TextInput | null>,
  state: Pick<RoomComposerState, 'pickerOpen' | 'selection'>,
  composer: RoomComposerModel,
) {
  const picker = usePresence(state.pickerOpen);
  const selection = picker.isPresent ? undefined : state.selection;
  useEffect(() => {
    if (!selection) return;
    input.current?.focus();
    const frame = requestAnimationFrame(composer.cursorPlaced);
    return () => cancelAnimationFrame(frame);
  }, [selection, input, composer]);
  return { picker, selection };
}
