import { useCallback, useEffect, useRef } from 'react';
import { usePresence } from './usePresence';

/**
 * Like `usePresence`, but also returns a function `close(then)`. It closes the modal, and calls `then` when
 * the modal has left the screen. iOS would refuse to show another modal earlier.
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
  // Runs the next step also if the caller unmounts the modal instead of waiting until it has left.
  useEffect(() => () => void setTimeout(runNextStep), [runNextStep]);

  const close = (then?: () => void) => {
    nextStep.current = then;
    onClose();
  };
  return { ...presence, close };
}
