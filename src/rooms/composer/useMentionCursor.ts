import type { RefObject } from 'react';
import type { TextInput } from 'react-native';
import { closingModalKeepsFocus } from '@/platform/modal';
import { usePresence } from '@/ui/modal/usePresence';
import type { RoomComposerModel, RoomComposerState } from './roomComposerModel';
import { usePlacedCursor } from './usePlacedCursor';

/**
 * Puts the cursor after a new mention when the picker closes. On some platforms, the picker keeps
 * the focus until it has faded out, so the cursor is placed only after that.
 */
export function useMentionCursor(
  input: RefObject<TextInput | null>,
  state: Pick<RoomComposerState, 'pickerOpen' | 'selection'>,
  composer: RoomComposerModel,
) {
  const picker = usePresence(state.pickerOpen);
  const waits = closingModalKeepsFocus ? picker.isPresent : state.pickerOpen;
  const selection = waits ? undefined : state.selection;
  usePlacedCursor(input, selection, composer);
  return { picker, selection };
}
