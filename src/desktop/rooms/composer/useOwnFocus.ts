import { type RefObject, useEffect } from 'react';
import { useLatest } from '@/ui/useLatest';

/**
 * Tells when the person puts the cursor into a field, with the mouse or with Tab. The app does so too,
 * as when a conversation opens or a dialog closes, and so does a window that comes back to the front.
 */
export function useOwnFocus(field: RefObject<object | null>, onOwnFocus: () => void): void {
  const latest = useLatest(onOwnFocus);
  useEffect(() => {
    const element = field.current as HTMLElement | null;
    let isOwn = false;
    const isFocused = () => document.activeElement === element;
    // The browser moves the focus once the event is over.
    const lookAfterwards = () =>
      setTimeout(() => {
        if (isOwn || !isFocused()) return;
        isOwn = true;
        latest()();
      });
    function press({ target }: MouseEvent): void {
      if (target === element || !isFocused()) lookAfterwards();
    }
    function pressKey({ key }: KeyboardEvent): void {
      if (key === 'Tab' && !isFocused()) lookAfterwards();
    }
    const leave = () => {
      isOwn = false;
    };
    document.addEventListener('mousedown', press, true);
    document.addEventListener('keydown', pressKey, true);
    element?.addEventListener('blur', leave);
    return () => {
      document.removeEventListener('mousedown', press, true);
      document.removeEventListener('keydown', pressKey, true);
      element?.removeEventListener('blur', leave);
    };
  }, [field, latest]);
}
