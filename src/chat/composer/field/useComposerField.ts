import { type RefObject, useEffect } from 'react';
import type { TextInput } from 'react-native';
import type { Chat } from '@/chat/chat';
import { useModelState } from '@/ui/useModel';
import { useInheritedFocus } from './useInheritedFocus';
import { useInputMethod } from './useInputMethod';

/**
 * Connects a draft with the text field that shows it. Before the app changes the draft by itself, it
 * waits until no input method is composing a word in the field.
 */
export function useComposerField({ draft }: Chat, input: RefObject<TextInput | null>): void {
  const waitForWord = useInputMethod(input);
  useEffect(() => draft.showIn(waitForWord), [draft, waitForWord]);
  useInheritedFocus(useModelState(draft).text, draft.place, input);
}
