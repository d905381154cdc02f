import { useEffect, useRef } from 'react';
import { elementWithTestId } from '@/ui/desktop/focusTestId';

const isAstray = (): boolean => {
  const { activeElement, body } = document;
  return !activeElement || activeElement === body || !activeElement.checkVisibility();
};

/**
 * The control that led to a page goes with the page it was on. The focus returns to where it was on
 * this one, or begins at its way back, unless the page has given it a place.
 */
export function useFocusOnPage(pathname: string): void {
  const places = useRef(new Map<string, string>());
  const isFirst = useRef(true);

  useEffect(() => {
    const remember = ({ target }: FocusEvent) => {
      const { dataset, tabIndex } = target as HTMLElement;
      if (dataset?.testid && tabIndex >= 0) places.current.set(pathname, dataset.testid);
    };
    const known = places.current.get(pathname);
    const frame = requestAnimationFrame(() => {
      const wasFirst = isFirst.current;
      isFirst.current = false;
      if (wasFirst || !isAstray()) return;
      const control = (known && elementWithTestId(known)) || elementWithTestId('desktop-page-back');
      control?.focus({ preventScroll: true });
    });
    document.addEventListener('focusin', remember);
    return () => {
      cancelAnimationFrame(frame);
      document.removeEventListener('focusin', remember);
    };
  }, [pathname]);
}
