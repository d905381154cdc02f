import type { RefObject } from 'react';
import type { TextInput } from 'react-native';
import { hasFinePointer } from '@/platform/browserPage';

let isReturning = false;

/** For a field's `onFocus`: the app has put the cursor there, and the person may still be reading. */
export const isReturningToInput = (): boolean => isReturning;

/**
 * Puts the cursor back into a composer's text after a button was pressed with a mouse. The button may
 * be disabled or replaced now, and the next key is meant for the next message. After a touch the focus
 * stays, since the keyboard would come up.
 */
export function returnToInput(input: RefObject<TextInput | null>): void {
  if (!hasFinePointer()) return;
  isReturning = true;
  input.current?.focus();
  isReturning = false;
}
