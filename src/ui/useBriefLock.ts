import { useEffect, useState } from 'react';

const LONGEST_LOCK_MS = 10_000;

/**
 * Whether a dialog can't be closed because its change is running. If the connection breaks, the app looks for the
 * result for up to a minute. So after ten seconds the dialog can be closed, and the change goes on without it.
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
