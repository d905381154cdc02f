import { useEffect, useRef } from 'react';
import { announce } from '@/platform/screenReader';

/**
 * Has a screen reader say each new text, but not the first one. A live region would also speak when its
 * screen opens or its row is scrolled into view, and would stay silent on an iPhone.
 */
export function useAnnouncement(text: string | null | undefined): void {
  const last = useRef(text);
  useEffect(() => {
    if (text && text !== last.current) announce(text);
    last.current = text;
  }, [text]);
}
