import type { RefObject } from 'react';
import type { TextInput } from 'react-native';
import { hasFinePointer } from '@/platform/browserPage';

/**
 * After "send" was pressed with a mouse, the next key is for the next message: the button may rest or
 * give way to another, and would take the focus along. A finger would only bring up the keyboard.
 */
export function writeOn(input: RefObject<TextInput | null>): void {
  if (hasFinePointer()) input.current?.focus();
}
