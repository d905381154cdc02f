import { useCallback, useEffect, useRef } from 'react';
import { usePresence } from './usePresence';

/**
 * Like `usePresence`, and also returns a function `close(then)`. It calls `then` when the modal has left
 * the screen. Before that, iOS would refuse to show another modal.
 */
export function useLeavingModal(isOpen: boolean, onClose: () => void) {
  const nextStep = useRef<(() => void) | undefined>(undefined);
  const runNextStep = useCallback(() => {
    const step = nextStep.current;
    nextStep.current = undefined;
    step?.();
  }, []);
  const presence = usePresence(isOpen);
  // Waits until the modal is unmounted, because the next step may open the same modal again.
  useEffect(() => {
    if (!presence.isPresent) runNextStep();
  }, [presence.isPresent, runNextStep]);
  // The caller may also unmount the modal instead of closing it.
  useEffect(() => () => void setTimeout(runNextStep), [runNextStep]);

  const close = (then?: () => void) => {
    nextStep.current = then;
    onClose();
  };
  return { ...presence, close };
}
