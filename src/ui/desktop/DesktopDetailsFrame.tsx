import { type RefObject, useEffect, useRef } from 'react';
import { useWindowDimensions, type View } from 'react-native';
import { focusWebModal } from '@/platform/modal/webModalFocus';
import { useClosedByNavigation } from '@/ui/frame/useClosedByNavigation';
import { DesktopModalFrame, type DesktopModalFrameProps } from './DesktopModalFrame';
import { elementWithTestId } from './focusTestId';

interface Size {
  width: number;
  height: number;
}

interface Props extends Omit<DesktopModalFrameProps, 'frameRef' | 'initialFocusRef' | 'style'> {
  /** The size that the content needs. The frame never gets larger than the window. */
  sizeIn(window: Size): Size;
  /**
   * The page that the content shows. When it changes, the focus moves into the new page instead of being
   * lost.
   */
  page?: string;
}

/** A large modal for content that has its own header. It is open while it is mounted. */
export function DesktopDetailsFrame({ sizeIn, page, ...frame }: Props) {
  const frameRef = useRef<View>(null);
  useFocusOnPage(frameRef, page);
  useClosedByNavigation({ close: frame.onPressBeside });
  return <DesktopModalFrame {...frame} frameRef={frameRef} style={sizeIn(useWindowDimensions())} />;
}

/** Focuses the first control of a new page. On the way back, focuses the control that had the focus. */
function useFocusOnPage(frameRef: RefObject<View | null>, page: string | undefined): void {
  const visitedPages = useRef<{ page: string | undefined; focusedTestId?: string }[]>([]);
  useEffect(() => {
    const frame = frameRef.current as unknown as HTMLElement;
    const known = visitedPages.current.findIndex((step) => step.page === page);
    const step = visitedPages.current[known] ?? { page };
    if (visitedPages.current.length > 0) {
      focusWebModal(frame, step.focusedTestId && elementWithTestId(step.focusedTestId));
    }
    visitedPages.current =
      known < 0 ? [...visitedPages.current, step] : visitedPages.current.slice(0, known + 1);
    const rememberFocus = ({ target }: FocusEvent) => {
      const { tabIndex, dataset } = target as HTMLElement;
      if (tabIndex >= 0) step.focusedTestId = dataset.testid;
    };
    frame.addEventListener('focusin', rememberFocus);
    return () => frame.removeEventListener('focusin', rememberFocus);
  }, [frameRef, page]);
}
