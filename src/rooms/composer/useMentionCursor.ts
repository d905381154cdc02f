import type { RefObject } from 'react';
import type { TextInput } from 'react-native';
import { usePresence } from '@/ui/modal/usePresence';
import type { RoomComposerModel, RoomComposerState } from './roomComposerModel';
import { usePlacedCursor } from './usePlacedCursor';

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
  usePlacedCursor(input, selection, composer);
  return { picker, selection };
}
