import { useEffect, useRef } from 'react';
import { isFocusFree } from '@/platform/modal/focusLayers';
import { elementWithTestId } from '@/ui/desktop/focusTestId';

/**
 * The control that opened a page disappears with the previous page, and the focus with it. Then the
 * control that had the focus here last time gets it, or else the back button. If the page has set
 * the focus itself, nothing is changed.
 */
export function useFocusOnPage(pathname: string): void {
  const places = useRef(new Map<string, string>());
  const isFirst = useRef(true);

  useEffect(() => {
    const known = places.current.get(pathname);
    let control: HTMLElement | null = null;
    function arrive(): void {
      if (!isFocusFree()) return;
      control = (known && elementWithTestId(known)) || elementWithTestId('desktop-page-back');
      control?.focus({ preventScroll: true });
    }
    // The focused control may belong to the loading state. When that is replaced, the focus is set again.
    const loading = new MutationObserver(() => {
      if (!control?.isConnected) arrive();
    });
    const remember = ({ target }: FocusEvent) => {
      if (target !== control) loading.disconnect();
      const { dataset, tabIndex } = target as HTMLElement;
      if (dataset?.testid && tabIndex >= 0) places.current.set(pathname, dataset.testid);
    };
    const frame = requestAnimationFrame(() => {
      const wasFirst = isFirst.current;
      isFirst.current = false;
      if (wasFirst) return;
      arrive();
      if (control) loading.observe(document.body, { childList: true, subtree: true });
    });
    document.addEventListener('focusin', remember);
    return () => {
      cancelAnimationFrame(frame);
      loading.disconnect();
      document.removeEventListener('focusin', remember);
    };
  }, [pathname]);
}
