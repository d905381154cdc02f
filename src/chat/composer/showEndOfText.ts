import type { RefObject } from 'react';
import type { TextInput } from 'react-native';
import { runtimePlatform } from '@/platform/os';

/** A browser shows the end of a long text only to somebody who types. */
export function showEndOfText(input: RefObject<TextInput | null>): void {
  if (runtimePlatform !== 'web') return;
  const field = input.current as unknown as HTMLElement | null;
  field?.scrollTo({ top: field.scrollHeight });
}
