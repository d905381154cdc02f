import { useEffect, useRef } from 'react';
import { announce } from '@/platform/screenReader';

/**
 * Has a screen reader say how something has turned out. For a row of a list: as a live region it
 * would also speak whenever it is scrolled into view.
 */
export function useAnnouncement(text: string | null | undefined): void {
  const last = useRef(text);
  useEffect(() => {
    if (text && text !== last.current) announce(text);
    last.current = text;
  }, [text]);
}
