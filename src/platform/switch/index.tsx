import { useCallback, useId } from 'react';
import { Switch as BrowserSwitch, type SwitchProps } from 'react-native';
import { Hint } from '@/platform/pressable';

/**
 * React Native's `Switch` for browsers. As with a `Pressable`, screen readers read the `accessibilityHint`
 * after the control's name.
 */
export function Switch({ accessibilityHint: hint, ...control }: SwitchProps) {
  const hintId = useId();
  // Sets the attribute directly, because React Native would put it on the element around the control.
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
