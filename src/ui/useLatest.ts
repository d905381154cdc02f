import { useInsertionEffect, useRef, useState } from 'react';

/**
 * Reads what was last drawn, for a listener or timer that outlives the drawing that made it.
 * React's own `useEffectEvent` keeps its first callback inside a `memo` component (19.2).
 */
export function useLatest<Value>(value: Value): () => Value {
  const latest = useRef(value);
  // Before every other effect, so that none of them reads an older value.
  useInsertionEffect(() => {
    latest.current = value;
  });
  const [read] = useState(() => () => latest.current);
  return read;
}
