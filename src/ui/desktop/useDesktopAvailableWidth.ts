import { useCallback, useState } from 'react';
import type { View } from 'react-native';

/** Measures the view that gets the ref, in whole pixels. The width is known before the view is first painted. */
export function useDesktopAvailableWidth() {
  const [availableWidth, setAvailableWidth] = useState(0);
  const measureRef = useCallback((view: View | null) => {
    const element = view as unknown as HTMLElement | null;
    if (!element) return;
    const measure = () => setAvailableWidth(Math.round(element.getBoundingClientRect().width));
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return { availableWidth, measureRef };
}
