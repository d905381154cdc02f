import { useEffect, useRef } from 'react';
import { announce } from '@/platform/screenReader';

/**
 * Makes a screen reader read out each new text, but not the first one. Use this instead of a live region:
 * that is also read out when its screen opens or its row is scrolled into view, and never on an iPhone.
 */
export function useAnnouncement(text: string | null | undefined): void {
  const last = useRef(text);
  useEffect(() => {
    if (text && text !== last.current) announce(text);
    last.current = text;
  }, [text]);
}
