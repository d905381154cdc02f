import { useEffect, useMemo, useRef } from 'react';
import { announceLiveText } from '@/platform/screenReader';

/**
 * Makes an iPhone read out the text of a live region when the text appears or changes. Other devices do so by
 * themselves. `LiveText` calls this; only a live region that is built in another way needs to.
 *
 * `isGrowing`: whether the text is a list that is not complete yet. The person hears the beginning of the list soon, and
 * then the complete list, but not each step.
 */
export function useLiveText(text: string | false, isGrowing = false): void {
  // Each change makes a new object, even if an earlier text returns: a file that has failed may fail again.
  const version = useMemo(() => ({ text }), [text]);
  const announced = useRef<typeof version>(null);
  useEffect(() => {
    const isEnough = isGrowing ? announced.current : announced.current === version;
    if (!version.text || isEnough) return;
    return announceLiveText(version.text, () => {
      announced.current = version;
    });
  }, [version, isGrowing]);
}
