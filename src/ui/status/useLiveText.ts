import { useEffect, useMemo, useRef } from 'react';
import { announceLiveText } from '@/platform/screenReader';

/** After the first announcement of a growing list, the list is announced again if it has not changed for this long. */
const LIST_SETTLES_MS = 60_000;

/**
 * Makes an iPhone read out the text of a live region when the text appears or changes. Other devices do so by
 * themselves. `LiveText` calls this; only a live region that is built in another way needs to.
 *
 * `isGrowing`: whether the text is a list that is not complete yet. The person hears the beginning of the list soon, and
 * then the complete list, but not each step. If the list takes minutes, they also hear what it contains so far.
 */
export function useLiveText(text: string | false, isGrowing = false): void {
  // Each change makes a new object, even if an earlier text returns: a file that has failed may fail again.
  const version = useMemo(() => ({ text }), [text]);
  const announced = useRef<typeof version>(null);
  useEffect(() => {
    if (!version.text || announced.current === version) return;
    const settlesMs = isGrowing && announced.current ? LIST_SETTLES_MS : undefined;
    const onAnnounced = () => {
      announced.current = version;
    };
    return announceLiveText(version.text, onAnnounced, settlesMs);
  }, [version, isGrowing]);
}
