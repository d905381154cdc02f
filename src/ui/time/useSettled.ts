import { useEffect, useState } from 'react';

export const DOUBLE_TAP_MS = 400;

/**
 * False for a moment after the first render, and after each change of `arrangement`. A press during this
 * time may be the second half of a double tap on something that was there before.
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
