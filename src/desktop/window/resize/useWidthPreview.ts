import { useCallback, useState } from 'react';

/** The width during a drag. Dropped when `scope` changes, such as the account or the available width. */
export function useWidthPreview(
  scope: string,
): [width: number | null, preview: (width: number | null) => void] {
  const [held, hold] = useState<{ scope: string; width: number } | null>(null);
  const preview = useCallback(
    (width: number | null) => hold(width === null ? null : { scope, width }),
    [scope],
  );
  return [held?.scope === scope ? held.width : null, preview];
}
