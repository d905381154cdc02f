import type { RefObject } from 'react';
import type { TextInput } from 'react-native';
import { hasFinePointer } from '@/platform/browserPage';

/**
 * Puts the cursor back into a composer's text after a button was pressed with a mouse, because the next key
 * is meant for the next message. The button itself may be disabled or gone now. After a touch this does
 * nothing, since the keyboard would come up.
 */
export function returnToInput(input: RefObject<TextInput | null>): void {
  if (hasFinePointer()) input.current?.focus();
}
