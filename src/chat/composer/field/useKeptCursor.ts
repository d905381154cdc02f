import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import type { TextInput } from 'react-native';
import { changeBetween, movePlace } from '@/model/text/textChange';
import { runtimePlatform } from '@/platform/os';

const cursorIn = ({ value, selectionStart, selectionEnd }: HTMLTextAreaElement) => ({
  value,
  selectionStart,
  selectionEnd,
});

/**
 * Keeps the cursor between the same letters when the app changes the text of a focused field, for example because
 * dictated words arrive. A browser would put the cursor at the end. `isPlaced`: whether the app has just placed the
 * cursor itself.
 */
export function useKeptCursor(
  input: RefObject<TextInput | null>,
  text: string,
  isPlaced: boolean,
): void {
  /** The field's text and cursor after their last change. */
  const last = useRef({ value: text, selectionStart: 0, selectionEnd: 0 });
  useEffect(() => {
    const field = input.current as unknown as HTMLTextAreaElement | null;
    if (runtimePlatform !== 'web' || !field) return;
    const note = () => {
      last.current = cursorIn(field);
    };
    const ending = new AbortController();
    const { signal } = ending;
    field.addEventListener('input', note, { signal });
    document.addEventListener('selectionchange', note, { signal });
    return () => ending.abort();
  }, [input]);
  useLayoutEffect(() => {
    if (runtimePlatform !== 'web' || !input.current) return;
    const field = input.current as unknown as HTMLTextAreaElement;
    const { value, selectionStart, selectionEnd } = last.current;
    if (value !== text && !isPlaced && input.current.isFocused()) {
      const change = changeBetween(value, text);
      field.setSelectionRange(movePlace(selectionStart, change), movePlace(selectionEnd, change));
    }
    last.current = cursorIn(field);
  }, [input, text, isPlaced]);
}
