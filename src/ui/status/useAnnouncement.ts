import { useEffect, useRef } from 'react';
import { announce } from '@/platform/screenReader';

/**
 * Makes a screen reader read out each new text, but not the first one. A live region can't do this: an
 * iPhone never reads it out, and other devices also do so when its screen opens or its row comes into view.
 */
export function useAnnouncement(text: string | null | undefined): void {
  const last = useRef(text);
  useEffect(() => {
    if (text && text !== last.current) announce(text);
    last.current = text;
  }, [text]);
}
