import { useCallback, useEffect, useRef } from 'react';
import { usePresence } from './usePresence';

/**
 * As `usePresence`, with a `close` that runs the next step once the modal is out of the way: iOS
 * refuses to show a second modal while the first one is leaving.
 */
export function useLeavingModal(isOpen: boolean, onClose: () => void) {
  const nextStep = useRef<(() => void) | undefined>(undefined);
  const runNextStep = useCallback(() => {
    const step = nextStep.current;
    nextStep.current = undefined;
    step?.();
  }, []);
  const presence = usePresence(isOpen);
  // Not before it is unmounted: the next step may open the same one again.
  useEffect(() => {
    if (!presence.isPresent) runNextStep();
  }, [presence.isPresent, runNextStep]);
  // An owner may let go of the whole modal in place of closing it.
  useEffect(() => () => void setTimeout(runNextStep), [runNextStep]);

  const close = (then?: () => void) => {
    nextStep.current = then;
    onClose();
  };
  return { ...presence, close };
}
