import { useEffect, useRef } from 'react';
import { announce } from '@/platform/screenReader';

/**
 * Makes a screen reader read out each new text, but not the first one. Use this instead of a live region. A
 * live region is never read out on an iPhone. Elsewhere, it is also read out when its screen opens or its
 * row is scrolled into view.
 */
export function useAnnouncement(text: string | null | undefined): void {
  const last = useRef(text);
  useEffect(() => {
    if (text && text !== last.current) announce(text);
    last.current = text;
  }, [text]);
}
