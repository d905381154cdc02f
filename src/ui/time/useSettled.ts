import { useEffect, useState } from 'react';

export const DOUBLE_TAP_MS = 400;

/**
 * False for a moment at first, and after each change of `arrangement`. A control that has just come
 * under the finger would get the second half of a double tap that was meant for another.
 */
export function useSettled(arrangement: number | boolean): boolean {
  const [settled, setSettled] = useState<number | boolean>();
  if (settled !== undefined && settled !== arrangement) setSettled(undefined);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(arrangement), DOUBLE_TAP_MS);
    return () => clearTimeout(timer);
  }, [arrangement]);
  return settled === arrangement;
}
