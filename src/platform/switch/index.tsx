import { useCallback, useId } from 'react';
import { Switch as BrowserSwitch, type SwitchProps } from 'react-native';
import { Hint } from '@/platform/pressable';

/** Its `accessibilityHint` is said as that of a `Pressable` is. */
export function Switch({ accessibilityHint: hint, ...control }: SwitchProps) {
  const hintId = useId();
  // What React Native's own does not know goes to the box around the control, and not to it.
  const describe = useCallback(
    (input: unknown) => (input as Element | null)?.setAttribute('aria-describedby', hintId),
    [hintId],
  );
  return (
    <>
      <BrowserSwitch {...control} ref={describe} />
      {hint ? <Hint id={hintId} words={hint} /> : null}
    </>
  );
}
