import { useEffect, useState } from 'react';

export const DOUBLE_TAP_MS = 400;

/**
 * Returns false for a moment after the first render, and after each change of `arrangement`: a value that
 * changes when other controls are shown at the same place. Ignore presses during this time: they may be the
 * second half of a double tap on the previous control.
 *
 * With `isSettledAtFirst`, only a change starts such a moment. Use this for a component that exists since the
 * app's start, because no press came before it.
 */
export function useSettled(
  arrangement: string | number | boolean,
  isSettledAtFirst = false,
): boolean {
  const [settled, setSettled] = useState(isSettledAtFirst ? arrangement : undefined);
  if (settled !== undefined && settled !== arrangement) setSettled(undefined);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(arrangement), DOUBLE_TAP_MS);
    return () => clearTimeout(timer);
  }, [arrangement]);
  return settled === arrangement;
}
