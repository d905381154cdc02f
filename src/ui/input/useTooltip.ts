import { type Ref, type RefObject, useEffect, useImperativeHandle, useRef } from 'react';
import type { View } from 'react-native';

/** Returns a ref for a control. The control then shows `text` when a mouse rests on it. */
export function useTooltip(text: string, ref?: Ref<View>): RefObject<View | null> {
  const control = useRef<View>(null);
  useImperativeHandle(ref, () => control.current as View, []);
  // `Pressable` doesn't pass `title` on to its element. On a phone there is no element, and no
  // `setAttribute`.
  useEffect(() => {
    (control.current as unknown as Partial<Element> | null)?.setAttribute?.('title', text);
  }, [text]);
  return control;
}
