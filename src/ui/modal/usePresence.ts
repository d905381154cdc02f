import { useCallback, useEffect, useState } from 'react';
import { os } from '@/platform/os';
import { useLatest } from '@/ui/useLatest';

/**
 * How long to wait for the report that a modal has left the screen. Android sends no such report, so the
 * time there is the length of the animation.
 */
const longestExit = os === 'ios' ? 1000 : 320;

/**
 * Keeps a closing modal mounted until it has left the screen, and unmounts it then. In a browser, the modal
 * that was mounted last is on top, so each opening has to mount the modal again.
 */
export function usePresence(isOpen: boolean) {
  const [isPresent, setIsPresent] = useState(isOpen);
  if (isOpen && !isPresent) setIsPresent(true);

  const latest = useLatest({ isOpen });

  const onDismiss = useCallback(() => {
    if (latest().isOpen) return;
    setIsPresent(false);
  }, [latest]);

  const isLeaving = isPresent && !isOpen;
  useEffect(() => {
    if (!isLeaving) return;
    const timer = setTimeout(onDismiss, longestExit);
    return () => clearTimeout(timer);
  }, [isLeaving, onDismiss]);

  return { isPresent: isPresent || isOpen, onDismiss };
}
