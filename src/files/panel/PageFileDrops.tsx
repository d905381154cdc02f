import { type ContextType, type ReactNode, useEffect, useState } from 'react';
import { followFileDrops } from '@/platform/fileDrop';
import { type FileDropHandlers, FileDropWatcher } from './useDesktopFileDrop';

type Watch = NonNullable<ContextType<typeof FileDropWatcher>>;

interface Taker {
  target: Parameters<Watch>[0];
  handlers(): FileDropHandlers;
}

/**
 * For a page that takes files from outside. Where several parts of it want what is dropped on one
 * place, the one that was mounted last gets it; a part without a target wants every place.
 */
export function PageFileDrops({ children }: { children: ReactNode }) {
  const [takers] = useState(() => new Set<Taker>());
  const [watch] = useState(
    (): Watch => (target, handlers) => {
      const taker = { target, handlers };
      takers.add(taker);
      return () => void takers.delete(taker);
    },
  );
  useEffect(() => {
    const takerAt = (place: Node) =>
      [...takers].findLast(
        ({ target }) => !target || (target.current as unknown as Node | null)?.contains(place),
      );
    return followFileDrops(
      (place) => takerAt(place) !== undefined,
      (files, place) => void takerAt(place)?.handlers().onFiles(files),
    );
  }, [takers]);
  return <FileDropWatcher value={watch}>{children}</FileDropWatcher>;
}
