import { useEffect, useRef } from 'react';
import { useWindowDimensions, type View } from 'react-native';
import { focusWebModal } from '@/platform/modal/webModalFocus';
import { DesktopModalFrame, type DesktopModalFrameProps } from './DesktopModalFrame';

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
  const shownPage = useRef(page);
  useEffect(() => {
    if (shownPage.current !== page) focusWebModal(frameRef.current);
    shownPage.current = page;
  }, [page]);
  return <DesktopModalFrame {...frame} frameRef={frameRef} style={sizeIn(useWindowDimensions())} />;
}
