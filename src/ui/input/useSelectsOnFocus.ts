import { useState } from 'react';
import type { TextInputProps } from 'react-native';

/**
 * Whether a field selects its text when it gets the focus: only what it opened with. To somebody who
 * comes back to a half-typed text, the next letter would replace it.
 */
export function useSelectsOnFocus({ selectTextOnFocus, value }: TextInputProps): boolean {
  const [shown] = useState(value);
  return !!selectTextOnFocus && value === shown;
}
