import { type Ref, useId } from 'react';
import { Pressable as BrowserPressable, type PressableProps, type View } from 'react-native';

/**
 * React Native's control, whose `accessibilityHint` a screen reader says after its name. By itself, React
 * Native passes the hint on only on a phone.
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

/** For `aria-describedby`. The words are no text, which would count as part of what the control shows. */
export const Hint = ({ id, words }: { id: string; words: string }) => (
  <span id={id} hidden role="note" aria-label={words} />
);
