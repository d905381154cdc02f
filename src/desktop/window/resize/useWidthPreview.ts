import { useCallback, useState } from 'react';

/**
 * The width that is shown during a drag, and otherwise null. `scope` names what the width depends on, such as
 * the account. When the scope changes, the width is null again.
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
