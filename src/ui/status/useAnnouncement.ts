import { useEffect, useRef } from 'react';
import { announce } from '@/platform/screenReader';

/**
 * Makes a screen reader read out each new text, but not the first one. `LiveText` would read out the first one too,
 * when the screen opens or the row comes into view.
 */
export function useAnnouncement(text: string | null | undefined): void {
  const last = useRef(text);
  useEffect(() => {
    if (text && text !== last.current) announce(text);
    last.current = text;
  }, [text]);
}
