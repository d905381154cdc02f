import { useEffect, useRef, useState } from 'react';

/** Returns a function that tells whether the component is still in the page, for work that may end after it has closed. */
export function useIsMounted(): () => boolean {
  const isMounted = useRef(true);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);
  const [read] = useState(() => () => isMounted.current);
  return read;
}
