import { useEffect, useRef } from 'react';
import { announce } from '@/platform/screenReader';

/**
 * Makes a screen reader read out each new text, but not the first one. A live region can't do this: iPhones
 * never read it out, and other devices read out its first text too, when the screen opens or the row comes
 * into view.
 */
export function useAnnouncement(text: string | null | undefined): void {
  const last = useRef(text);
  useEffect(() => {
    if (text && text !== last.current) announce(text);
    last.current = text;
  }, [text]);
}
