import { useEffect, useState } from 'react';

export const LONGEST_LOCK_MS = 10_000;

/**
 * Whether a page or dialog can't be left because its change is running. If the connection breaks, the app looks for the
 * result for up to a minute. So after ten seconds the person can leave, and the change goes on. If it fails then, an
 * alert has to say so (`tell`), and if it succeeds, it must not close what the person has opened meanwhile.
 */
export function useBriefLock(busy = false): boolean {
  const [isOverdue, setIsOverdue] = useState(false);
  useEffect(() => {
    if (!busy) return;
    const timer = setTimeout(() => setIsOverdue(true), LONGEST_LOCK_MS);
    return () => {
      clearTimeout(timer);
      setIsOverdue(false);
    };
  }, [busy]);
  return busy && !isOverdue;
}
