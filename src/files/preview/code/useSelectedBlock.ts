import { type RefObject, useSyncExternalStore } from 'react';
import type { ScrollView } from 'react-native';
import { runtimePlatform } from '@/platform/os';
import { BLOCK_LINES } from './CodeBlock';

type End = 'anchorNode' | 'focusNode';

/** Returns the block of this code in which an end of the browser's selection is, or undefined if it is elsewhere. */
export function useSelectedBlock(code: RefObject<ScrollView | null>, end: End): number | undefined {
  return useSyncExternalStore(onSelection, () => {
    if (runtimePlatform !== 'web' || !code.current) return undefined;
    return selectedBlock(code.current as unknown as HTMLElement, end);
  });
}

/** The event "copy" may come before the browser has reported what was selected. */
const EVENTS = ['selectionchange', 'copy'];

function onSelection(changed: () => void): () => void {
  if (runtimePlatform !== 'web') return () => {};
  for (const event of EVENTS) document.addEventListener(event, changed);
  return () => {
    for (const event of EVENTS) document.removeEventListener(event, changed);
  };
}

function selectedBlock(code: HTMLElement, end: End): number | undefined {
  const selection = document.getSelection();
  if (!selection?.rangeCount) return undefined;
  const range = selection.getRangeAt(0);
  const covers = (offset: number) => range.comparePoint(code, offset) === 0;
  // After "Select all", both ends are outside the code.
  if (covers(0) && covers(code.childNodes.length)) {
    return end === 'anchorNode' ? 0 : Number.POSITIVE_INFINITY;
  }
  const node = selection[end];
  const element = node instanceof Element ? node : node?.parentElement;
  const line = code.contains(element ?? null) && element?.closest<HTMLElement>('[data-line]');
  return line ? Math.floor((Number(line.dataset.line) - 1) / BLOCK_LINES) : undefined;
}
