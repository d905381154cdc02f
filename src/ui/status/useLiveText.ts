import { useEffect } from 'react';
import { announceLiveText } from '@/platform/screenReader';

/**
 * Makes an iPhone read out the text of a live region when the text appears or changes. Other devices do so by
 * themselves.
 */
export function useLiveText(text: string | false | null | undefined): void {
  useEffect(() => (text ? announceLiveText(text) : undefined), [text]);
}
