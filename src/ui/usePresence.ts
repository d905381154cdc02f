import { useCallback, useEffect, useRef, useState } from 'react';
import { os } from '@/platform/os';

/** iOS and browsers say when a modal has left; Android doesn't, and there this is its animation. */
const longestExit = os === 'ios' ? 1000 : 320;

/**
 * Keeps a modal mounted until it has left the screen, and mounts it anew for each opening: in a
 * browser the one mounted last lies on top.
 */
export function usePresence(isOpen: boolean, onGone?: () => void) {
  const [isPresent, setIsPresent] = useState(isOpen);
  if (isOpen && !isPresent) setIsPresent(true);

  const latest = useRef({ isOpen, onGone });
  latest.current = { isOpen, onGone };

  const onDismiss = useCallback(() => {
    if (latest.current.isOpen) return;
    setIsPresent(false);
    latest.current.onGone?.();
  }, []);

  const isLeaving = isPresent && !isOpen;
  useEffect(() => {
    if (!isLeaving) return;
    const timer = setTimeout(onDismiss, longestExit);
    return () => clearTimeout(timer);
  }, [isLeaving, onDismiss]);

  return { isPresent: isPresent || isOpen, onDismiss };
}
