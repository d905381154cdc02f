import { type RefObject, useLayoutEffect } from 'react';
import type { TextInput } from 'react-native';
import { runtimePlatform } from '@/platform/os';

/**
 * Lets a field grow and shrink with its text in browsers that don't know the style `field-sizing`, such as Safari
 * before 26.2. The returned function has to be the field's `onLayout`: the text needs more lines in a narrower field,
 * and a hidden field can be measured only when it is shown.
 */
export function useMeasuredHeight(input: RefObject<TextInput | null>, text: string): () => void {
  function fit(): void {
    if (runtimePlatform !== 'web' || CSS.supports('field-sizing', 'content')) return;
    const field = input.current as unknown as HTMLTextAreaElement;
    const card = field.parentElement as HTMLElement;
    if (field.clientWidth === 0) return;
    // `scrollHeight` is never less than the field's own height, so the field is made small before its text is measured.
    // The card around the field keeps its height meanwhile. Otherwise the messages above the card would scroll.
    card.style.height = getComputedStyle(card).height;
    field.style.height = '0';
    field.style.height = `${field.scrollHeight}px`;
    card.style.height = '';
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new text needs another height
  useLayoutEffect(fit, [text]);
  return fit;
}
