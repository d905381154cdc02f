import { type Ref, type RefObject, useEffect, useImperativeHandle, useRef } from 'react';
import type { View } from 'react-native';

/** For the ref of a control: what a mouse that rests on it reads. */
export function useTooltip(text: string, ref?: Ref<View>): RefObject<View | null> {
  const control = useRef<View>(null);
  useImperativeHandle(ref, () => control.current as View, []);
  // A pressable hands no `title` on to its element, and on a phone there is none.
  useEffect(() => {
    (control.current as unknown as Partial<Element> | null)?.setAttribute?.('title', text);
  }, [text]);
  return control;
}
