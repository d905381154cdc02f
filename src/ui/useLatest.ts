import { useInsertionEffect, useRef, useState } from 'react';

/**
 * Returns a function that returns the value of the latest render. For listeners and timers that outlive the
 * render in which they were created. React's `useEffectEvent` can't replace this function: in React 19.2, it
 * keeps its first callback inside a `memo` component.
 */
export function useLatest<Value>(value: Value): () => Value {
  const latest = useRef(value);
  // An insertion effect runs before all other effects, so none of them reads an older value.
  useInsertionEffect(() => {
    latest.current = value;
  });
  const [read] = useState(() => () => latest.current);
  return read;
}
