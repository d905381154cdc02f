import { type ContextType, type ReactNode, useEffect, useState } from 'react';
import { type FileDropHandlers, FileDropWatcher } from '@/files/panel/useDesktopFileDrop';
import { followFileDrops } from '@/platform/fileDrop';

type Watch = NonNullable<ContextType<typeof FileDropWatcher>>;

/** Files may be dropped anywhere on the page; what was mounted last takes them. */
export function PageFileDrops({ children }: { children: ReactNode }) {
  const [takers] = useState(() => new Set<() => FileDropHandlers>());
  const [watch] = useState(
    (): Watch => (_target, handlers) => {
      takers.add(handlers);
      return () => void takers.delete(handlers);
    },
  );
  useEffect(
    () =>
      followFileDrops(
        () => takers.size > 0,
        (files) => void [...takers].at(-1)?.().onFiles(files),
      ),
    [takers],
  );
  return <FileDropWatcher value={watch}>{children}</FileDropWatcher>;
}
