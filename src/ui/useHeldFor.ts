import { useEffect, useState } from 'react';

/**
 * How long a condition has been true without a break: the largest of `steps` (milliseconds) that has
 * passed, or 0. Pass a constant as `steps`, because a new list starts the count again.
 */
export function useHeldFor(condition: boolean, steps: readonly number[]): number {
  const [held, setHeld] = useState(0);
  useEffect(() => {
    if (!condition) return;
    const timers = steps.map((step) => setTimeout(() => setHeld(step), step));
    return () => {
      for (const timer of timers) clearTimeout(timer);
      setHeld(0);
    };
  }, [condition, steps]);
  return condition ? held : 0;
}
