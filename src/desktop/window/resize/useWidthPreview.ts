import { useCallback, useState } from 'react';

/**
 * The width during a drag. `scope` names what the width depends on, such as the account; when it
 * changes, the width is reset to null.
 */
export function useWidthPreview(
  scope: string,
): [width: number | null, preview: (width: number | null) => void] {
  const [current, setCurrent] = useState<{ scope: string; width: number } | null>(null);
  const preview = useCallback(
    (width: number | null) => setCurrent(width === null ? null : { scope, width }),
    [scope],
  );
  return [current?.scope === scope ? current.width : null, preview];
}
