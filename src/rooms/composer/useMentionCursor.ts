import type { RefObject } from 'react';
import type { TextInput } from 'react-native';
import { leavingModalHoldsFocus } from '@/platform/modal';
import { usePresence } from '@/ui/modal/usePresence';
import type { RoomComposerModel, RoomComposerState } from './roomComposerModel';
import { usePlacedCursor } from './usePlacedCursor';

/** Puts the cursor behind a new mention, as soon as the picker lets go of the focus. */
export function useMentionCursor(
  input: RefObject<TextInput | null>,
  state: Pick<RoomComposerState, 'pickerOpen' | 'selection'>,
  composer: RoomComposerModel,
) {
  const picker = usePresence(state.pickerOpen);
  const waits = leavingModalHoldsFocus ? picker.isPresent : state.pickerOpen;
  const selection = waits ? undefined : state.selection;
  usePlacedCursor(input, selection, composer);
  return { picker, selection };
}
