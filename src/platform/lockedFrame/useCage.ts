import { useEffect, useEffectEvent, useState } from 'react';
import { useFrameKey } from '@/platform/webFrame/useFrameKey';
import { CAGE, cageMessages } from './cage';
import type { LockedFrameProps } from './types';

/**
 * Returns the document of a locked frame, and the key for its element. A page with scripts is sent to the cage when the
 * cage has loaded. A new version of the page is sent to the same cage, which knows how far the person has scrolled.
 */
export function useCage(
  { html, scripts = false }: LockedFrameProps,
  send: (message: string) => void,
) {
  const document = scripts ? CAGE : html;
  const { key } = useFrameKey(document);
  const [loadedKey, setLoadedKey] = useState<number>();
  const isLoaded = loadedKey === key;
  const sendPage = useEffectEvent(() => cageMessages(html).forEach(send));

  // biome-ignore lint/correctness/useExhaustiveDependencies(html): each version of the page is sent
  useEffect(() => {
    if (scripts && isLoaded) sendPage();
  }, [html, scripts, isLoaded]);
  return { document, key, onLoad: () => setLoadedKey(key) };
}
