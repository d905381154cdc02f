import type { RefObject } from 'react';
import type { TextInput } from 'react-native';
import { runtimePlatform } from '@/platform/os';

/** Scrolls a field to the end of its text. A browser does this by itself only for text that is typed. */
export function showEndOfText(input: RefObject<TextInput | null>): void {
  if (runtimePlatform !== 'web') return;
  const field = input.current as unknown as HTMLElement | null;
  field?.scrollTo({ top: field.scrollHeight });
}
