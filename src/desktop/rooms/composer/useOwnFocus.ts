import { type RefObject, useEffect } from 'react';
import { isBlankArea } from '@/chat/composer/desktop/composerFocus';
import { useLatest } from '@/ui/useLatest';

/**
 * Calls `onOwnFocus` when the person moves the cursor into a field, with the mouse or with Tab. It is not
 * called when the app sets the focus, as after a dialog, or when the window comes to the front again.
 */
export function useOwnFocus(field: RefObject<object | null>, onOwnFocus: () => void): void {
  const latest = useLatest(onOwnFocus);
  useEffect(() => {
    const element = field.current as HTMLElement | null;
    let isOwn = false;
    const isFocused = () => document.activeElement === element;
    // Checks the focus later, because the browser moves it only after the current event.
    const checkFocus = () =>
      setTimeout(() => {
        if (isOwn || !isFocused()) return;
        isOwn = true;
        latest()();
      });
    // Clicks on buttons are ignored, because the app itself may move the focus to the field afterwards.
    function press({ target }: MouseEvent): void {
      if (target === element || isBlankArea(target)) checkFocus();
    }
    function pressKey({ key }: KeyboardEvent): void {
      if (key === 'Tab' && !isFocused()) checkFocus();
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
