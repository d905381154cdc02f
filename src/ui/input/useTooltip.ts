import { type Ref, type RefObject, useEffect, useImperativeHandle, useRef } from 'react';
import type { View } from 'react-native';

/** Returns a ref for a control. The control then shows `text` when a mouse rests on it. */
export function useTooltip(text: string, ref?: Ref<View>): RefObject<View | null> {
  const control = useRef<View>(null);
  useImperativeHandle(ref, () => control.current as View, []);
  // Sets the attribute directly, because `Pressable` doesn't pass `title` on to its element. A phone's view
  // has no `setAttribute`, and gets no tooltip.
  useEffect(() => {
    (control.current as unknown as Partial<Element> | null)?.setAttribute?.('title', text);
  }, [text]);
  return control;
}
