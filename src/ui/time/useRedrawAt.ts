import { useEffect, useReducer } from 'react';
import { wakeAt } from '@/model/async/wakeAt';

/** Has the caller drawn again at a moment (epoch milliseconds) at which what it shows runs out. */
export function useRedrawAt(moment: number | null): void {
  const [wakings, redraw] = useReducer((count: number) => count + 1, 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies(wakings): a timer may fire too early
  useEffect(() => wakeAt(moment, redraw), [moment, wakings]);
}
