import { useEffect } from 'react';
import { announceLiveText } from '@/platform/screenReader';

/**
 * Makes an iPhone read out the text of a live region when the text appears or changes. Other devices do so by
 * themselves. `LiveText` calls this; only a live region that is built in another way needs to.
 */
export function useLiveText(text: string | false): void {
  useEffect(() => (text ? announceLiveText(text) : undefined), [text]);
}
