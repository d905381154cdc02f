import { type RefObject, useEffect, useRef } from 'react';
import { useWindowDimensions, type View } from 'react-native';
import { focusWebModal } from '@/platform/modal/webModalFocus';
import { DesktopModalFrame, type DesktopModalFrameProps } from './DesktopModalFrame';
import { elementWithTestId } from './focusTestId';

interface Size {
  width: number;
  height: number;
}

interface Props extends Omit<DesktopModalFrameProps, 'frameRef' | 'initialFocusRef' | 'style'> {
  /** What the content would like in this window. It never gets more than fits. */
  sizeIn(window: Size): Size;
  /** The page that the content shows. With another one the focus would be lost. */
  page?: string;
}

/** A window in the window, for content with a header of its own. It is open while it is mounted. */
export function DesktopDetailsFrame({ sizeIn, page, ...frame }: Props) {
  const frameRef = useRef<View>(null);
  useFocusOnPage(frameRef, page);
  return <DesktopModalFrame {...frame} frameRef={frameRef} style={sizeIn(useWindowDimensions())} />;
}

/** To the first control of a new page, and after the way back to the one that led away. */
function useFocusOnPage(frameRef: RefObject<View | null>, page: string | undefined): void {
  const way = useRef<{ page: string | undefined; left?: string }[]>([]);
  useEffect(() => {
    const frame = frameRef.current as unknown as HTMLElement;
    const known = way.current.findIndex((step) => step.page === page);
    const step = way.current[known] ?? { page };
    if (way.current.length > 0) {
      focusWebModal(frame, step.left && elementWithTestId(step.left));
    }
    way.current = known < 0 ? [...way.current, step] : way.current.slice(0, known + 1);
    const note = ({ target }: FocusEvent) => {
      const { tabIndex, dataset } = target as HTMLElement;
      if (tabIndex >= 0) step.left = dataset.testid;
    };
    frame.addEventListener('focusin', note);
    return () => frame.removeEventListener('focusin', note);
  }, [frameRef, page]);
}
