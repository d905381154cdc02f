import { useEffect, useReducer } from 'react';
import { wakeAt } from '@/model/async/wakeAt';

/**
 * Renders the component again at the given moment (epoch milliseconds). For a component that shows
 * something that expires.
 */
export function useRedrawAt(moment: number | null): void {
  const [wakings, redraw] = useReducer((count: number) => count + 1, 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies(wakings): a timer that fired too early is set again
  useEffect(() => wakeAt(moment, redraw), [moment, wakings]);
}
