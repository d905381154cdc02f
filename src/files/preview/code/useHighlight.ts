import { useEffect, useState } from 'react';
import type { buildCodePreviewLines } from './highlighter';

export type Highlight = typeof buildCodePreviewLines;

let loaded: Highlight | undefined;

/** Loads the highlighter for the first file that needs it. If that fails, the next file tries again. */
export function useHighlight(isNeeded: boolean): Highlight | undefined {
  const [highlight, setHighlight] = useState(() => loaded);
  useEffect(() => {
    if (!isNeeded) return;
    import('./highlighter').then(
      (highlighter) => {
        loaded = highlighter.buildCodePreviewLines;
        setHighlight(() => loaded);
      },
      (error) => console.warn('[file-preview] no highlighter', error),
    );
  }, [isNeeded]);
  return highlight;
}
