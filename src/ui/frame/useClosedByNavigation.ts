import { useEffect } from 'react';
import { confirmDiscard } from '@/ui/status/confirmDiscard';
import { useLatest } from '@/ui/useLatest';
import { askBeforeNavigation, navigationGuard } from './navigationGuard';

interface Dialog {
  isOpen?: boolean;
  /** Whether closing the dialog could lose typed text. This includes text that is being sent, as sending may fail. */
  isChanged?: boolean;
  /** Closes the dialog without asking. */
  close(): void;
}

/**
 * Closes a dialog when a notification or a control outside of the dialog opens another page, which the dialog would
 * cover otherwise. If text would be lost, the person is asked first.
 */
export function useClosedByNavigation({ isOpen = true, ...dialog }: Dialog): void {
  const latest = useLatest(dialog);
  useEffect(() => {
    if (!isOpen) return;
    const ask = askBeforeNavigation(confirmDiscard);
    return navigationGuard.register((navigation) => {
      const leave = () => {
        latest().close();
        navigation();
      };
      if (latest().isChanged) ask(leave);
      else leave();
    });
  }, [isOpen, latest]);
}
