import './spaceKey';
import { type Ref, useId } from 'react';
import { Pressable as BrowserPressable, type PressableProps, type View } from 'react-native';

/**
 * React Native's `Pressable` for browsers. Unlike the original, it lets screen readers read the
 * `accessibilityHint` after the control's name.
 */
export function Pressable(props: PressableProps & { ref?: Ref<View> }) {
  const { accessibilityHint: hint, children, ...control } = props;
  const hintId = useId();
  return (
    <BrowserPressable {...control} aria-describedby={hint ? hintId : undefined}>
      {(state) => (
        <>
          {typeof children === 'function' ? children(state) : children}
          {hint ? <Hint id={hintId} text={hint} /> : null}
        </>
      )}
    </BrowserPressable>
  );
}

/**
 * The element for `aria-describedby`. The hint is a label and not a text, because a text would count as
 * part of the control's content.
 */
export const Hint = ({ id, text }: { id: string; text: string }) => (
  <span id={id} hidden role="note" aria-label={text} />
);
