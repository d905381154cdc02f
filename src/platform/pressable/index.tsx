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
          {hint ? <Hint id={hintId} words={hint} /> : null}
        </>
      )}
    </BrowserPressable>
  );
}

/** Only for `aria-describedby`. Words inside the control would count as part of what it shows. */
export const Hint = ({ id, words }: { id: string; words: string }) => (
  <span id={id} hidden role="note" aria-label={words} />
);
