import { type RefObject, useEffect } from 'react';
import { isBlankArea } from '@/chat/composer/desktop/composerFocus';
import { useLatest } from '@/ui/useLatest';

/**
 * Calls `onOwnFocus` when the person puts the cursor into a field, with the mouse or with Tab. The app also
 * sets the focus, as when a conversation opens or a dialog closes, and so does a window that comes back to
 * the front. These don't count.
 */
export function useOwnFocus(field: RefObject<object | null>, onOwnFocus: () => void): void {
  const latest = useLatest(onOwnFocus);
  useEffect(() => {
    const element = field.current as HTMLElement | null;
    let isOwn = false;
    const isFocused = () => document.activeElement === element;
    // The browser moves the focus only after this event.
    const lookAfterwards = () =>
      setTimeout(() => {
        if (isOwn || !isFocused()) return;
        isOwn = true;
        latest()();
      });
    // Clicks on buttons don't count, although the app may move the cursor here after them.
    function press({ target }: MouseEvent): void {
      if (target === element || isBlankArea(target)) lookAfterwards();
    }
    function pressKey({ key }: KeyboardEvent): void {
      if (key === 'Tab' && !isFocused()) lookAfterwards();
    }
    const leave = () => {
      isOwn = false;
    };
    const card = element?.parentElement;
    card?.addEventListener('mousedown', press);
    document.addEventListener('keydown', pressKey, true);
    element?.addEventListener('blur', leave);
    return () => {
      card?.removeEventListener('mousedown', press);
      document.removeEventListener('keydown', pressKey, true);
      element?.removeEventListener('blur', leave);
    };
  }, [field, latest]);
}
