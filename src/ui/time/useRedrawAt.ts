import { useEffect, useReducer } from 'react';
import { wakeAt } from '@/model/async/wakeAt';

/**
 * Renders the component again at the given moment (epoch milliseconds). For a component that shows
 * something that expires.
 */
export function useRedrawAt(moment: number | null): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => wakeAt(moment, redraw), [moment]);
}
