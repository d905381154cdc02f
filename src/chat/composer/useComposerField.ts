import { type RefObject, useEffect } from 'react';
import type { TextInput } from 'react-native';
import type { Chat } from '@/chat/chat';
import { useModelState } from '@/ui/useModel';
import { useFocusOfFormerField } from './useFocusOfFormerField';
import { useInputMethod } from './useInputMethod';

/**
 * Connects a draft with the text field that shows it. When the app changes the draft by itself, it
 * waits until no input method is at work in the field.
 */
export function useComposerField({ draft }: Chat, input: RefObject<TextInput | null>): void {
  const whenWritten = useInputMethod(input);
  useEffect(() => draft.showIn(whenWritten), [draft, whenWritten]);
  useFocusOfFormerField(useModelState(draft).text, draft.place, input);
}
