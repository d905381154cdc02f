import { useEffect, useState } from 'react';

export const DOUBLE_TAP_MS = 400;

/**
 * Returns false for a moment after the first render, and after each change of `arrangement`: a value that
 * changes when other controls are shown at the same place. Ignore presses during this time: they may be the
 * second half of a double tap on the previous control.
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
