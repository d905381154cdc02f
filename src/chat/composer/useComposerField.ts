import { type RefObject, useEffect } from 'react';
import type { TextInput } from 'react-native';
import type { Chat } from '@/chat/chat';
import { useModelState } from '@/ui/useModel';
import { useFocusOfFormerField } from './useFocusOfFormerField';
import { useInputMethod } from './useInputMethod';

/** Where the app changes the draft by itself, it waits for the input method at work in this field. */
export function useComposerField({ draft }: Chat, input: RefObject<TextInput | null>): void {
  const whenWritten = useInputMethod(input);
  useEffect(() => draft.showIn(whenWritten), [draft, whenWritten]);
  useFocusOfFormerField(useModelState(draft).text, draft.place, input);
}
