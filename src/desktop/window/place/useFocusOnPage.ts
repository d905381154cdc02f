import { useEffect, useRef } from 'react';
import { conversationUse } from '@/chat/composer/field/pageConversations';
import { isFocusFree } from '@/platform/modal/focusLayers';
import { elementWithTestId } from '@/ui/desktop/focusTestId';

/**
 * Sets the focus when another page opens, because the control that opened the page has disappeared.
 * The focus goes to the control that had it on this page last time, or else to the back button. If
 * the page has already set the focus, or a conversation is going to get it, nothing happens.
 */
export function useFocusOnPage(pathname: string): void {
  const places = useRef(new Map<string, string>());
  const isFirst = useRef(true);

  useEffect(() => {
    const known = places.current.get(pathname);
    let control: HTMLElement | null = null;
    function setFocus(): void {
      if (!isFocusFree() || conversationUse.isRowClicked()) return;
      control = (known && elementWithTestId(known)) || elementWithTestId('desktop-page-back');
      control?.focus({ preventScroll: true });
    }
    // The focused control may belong to the loading state. If it disappears before the person moves
    // the focus, the focus is set again.
    const pageChanges = new MutationObserver(() => {
      if (!control?.isConnected) setFocus();
    });
    const remember = ({ target }: FocusEvent) => {
      if (target !== control) pageChanges.disconnect();
      const { dataset, tabIndex } = target as HTMLElement;
      if (dataset?.testid && tabIndex >= 0) places.current.set(pathname, dataset.testid);
    };
    const frame = requestAnimationFrame(() => {
      const wasFirst = isFirst.current;
      isFirst.current = false;
      if (wasFirst) return;
      setFocus();
      if (control) pageChanges.observe(document.body, { childList: true, subtree: true });
    });
    document.addEventListener('focusin', remember);
    return () => {
      cancelAnimationFrame(frame);
      pageChanges.disconnect();
      document.removeEventListener('focusin', remember);
    };
  }, [pathname]);
}
