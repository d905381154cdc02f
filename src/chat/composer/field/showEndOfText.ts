import type { RefObject } from 'react';
import type { TextInput } from 'react-native';
import { runtimePlatform } from '@/platform/os';

/** Scrolls a field to the end of its text. A browser does this by itself only for text that is typed. */
export function showEndOfText(input: RefObject<TextInput | null>): void {
  if (runtimePlatform !== 'web') return;
  const field = input.current as unknown as HTMLElement | null;
  field?.scrollTo({ top: field.scrollHeight });
}

/** Lets the person go on behind a text that the app has just added to the field. */
export function goOnAtEnd(input: RefObject<TextInput | null>): void {
  input.current?.focus();
  if (runtimePlatform !== 'web') return;
  // Waits for one frame, because the added text must be drawn first.
  requestAnimationFrame(() => {
    const field = input.current as unknown as HTMLTextAreaElement | null;
    field?.setSelectionRange(field.value.length, field.value.length);
    showEndOfText(input);
  });
}
