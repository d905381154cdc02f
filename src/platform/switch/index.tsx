import { useCallback, useId } from 'react';
import { Switch as BrowserSwitch, type SwitchProps } from 'react-native';
import { Hint } from '@/platform/pressable';

/**
 * React Native's `Switch` for browsers. Screen readers read its `accessibilityHint` after its name, as with
 * a `Pressable`.
 */
export function Switch({ accessibilityHint: hint, ...control }: SwitchProps) {
  const hintId = useId();
  // Set directly, because React Native would put the attribute on the element around the control.
  const describe = useCallback(
    (input: unknown) => (input as Element | null)?.setAttribute('aria-describedby', hintId),
    [hintId],
  );
  return (
    <>
      <BrowserSwitch {...control} ref={describe} />
      {hint ? <Hint id={hintId} text={hint} /> : null}
    </>
  );
}
