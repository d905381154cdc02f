import { type Ref, useId } from 'react';
import { Pressable as BrowserPressable, type PressableProps, type View } from 'react-native';

/**
 * A control with an `accessibilityHint`, which a screen reader says after its name. React Native's own
 * has it said on phones only.
 */
export function Pressable(props: PressableProps & { ref?: Ref<View> }) {
  const { accessibilityHint: hint, children, ...control } = props;
  const hintId = useId();
  return (
    <BrowserPressable {...control} aria-describedby={hint ? hintId : undefined}>
      {(state) => (
        <>
          {typeof children === 'function' ? children(state) : children}
          {/* Words inside the control would count as part of what it shows. */}
          {hint ? <span id={hintId} hidden role="note" aria-label={hint} /> : null}
        </>
      )}
    </BrowserPressable>
  );
}
