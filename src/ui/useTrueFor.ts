import { useEffect, useState } from 'react';

/**
 * Tells how long a condition has been true without a break. Returns the largest of `steps` (milliseconds)
 * that has passed, or 0. Another true value restarts the time. So does a new array: pass a constant as `steps`.
 */
export function useTrueFor(condition: unknown, steps: readonly number[]): number {
  const [passed, setPassed] = useState(0);
  useEffect(() => {
    if (!condition) return;
    const timers = steps.map((step) => setTimeout(() => setPassed(step), step));
    return () => {
      for (const timer of timers) clearTimeout(timer);
      setPassed(0);
    };
  }, [condition, steps]);
  return condition ? passed : 0;
}
