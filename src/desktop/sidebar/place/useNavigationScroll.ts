import type { FlashListRef } from '@shopify/flash-list';
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { LayoutChangeEvent, NativeScrollEvent, NativeSyntheticEvent } from 'react-native';
import type { SidebarTreeItem } from '@/desktop/sidebar/sidebarTree';
import { desktopShellWindowState } from '@/desktop/window/windowState/windowState';
import {
  DesktopNavigationScrollRestoration,
  isDesktopNavigationResizeClamp,
} from './navigationScroll';

const RESIZE_ENDS_AFTER_MS = 150;
const INPUT_EVENTS = ['pointerdown', 'wheel', 'keydown'];

/** Remembers the sidebar's scroll offset, and restores it once all lists of the sidebar are `ready`. */
export function useNavigationScroll(accountId: string, ready: boolean) {
  const listRef = useRef<FlashListRef<SidebarTreeItem>>(null);
  const [restoration] = useState(() => new DesktopNavigationScrollRestoration(accountId, ready));

  /** The offset that still has to be restored. At first the list may be too short to scroll that far. */
  const offsetToRestore = useRef<number | null>(null);

  const restore = useCallback(() => {
    const list = listRef.current;
    if (!list) return;
    const saved = desktopShellWindowState.get(accountId).navigation.scrollOffset;
    offsetToRestore.current = restoration.takeOffset(accountId, saved) ?? offsetToRestore.current;
    if (offsetToRestore.current === null) return;
    list.scrollToOffset({ offset: offsetToRestore.current, animated: false });
    if (list.getScrollableNode().scrollTop >= offsetToRestore.current - 1)
      offsetToRestore.current = null;
  }, [accountId, restoration]);

  useLayoutEffect(() => restoration.update(accountId, ready), [restoration, accountId, ready]);

  useEffect(() => {
    if (!ready) return;
    // The list reports its size only when the size changes. The last records to arrive may not change it, so
    // the content counts as measured after one frame.
    const frame = requestAnimationFrame(() => {
      restoration.markContentMeasured(accountId);
      restore();
    });
    return () => cancelAnimationFrame(frame);
  }, [accountId, ready, restoration, restore]);

  useEffect(() => {
    let resizeEnd: ReturnType<typeof setTimeout> | undefined;
    const endResize = () => {
      restoration.endViewportResize(accountId);
      restore();
    };
    const resize = () => {
      restoration.beginViewportResize(accountId);
      clearTimeout(resizeEnd);
      resizeEnd = setTimeout(endResize, RESIZE_ENDS_AFTER_MS);
    };
    // As soon as the person clicks, scrolls or presses a key, the saved offset is not restored any more.
    const stopRestoring = (event: Event) => {
      offsetToRestore.current = null;
      const list: HTMLElement | undefined = listRef.current?.getScrollableNode();
      if (!list?.contains(event.target as Node)) return;
      restoration.markPersonScrolled(accountId);
      desktopShellWindowState.recordNavigationScroll(accountId, list.scrollTop);
    };
    window.addEventListener('resize', resize);
    for (const type of INPUT_EVENTS) window.addEventListener(type, stopRestoring, true);
    return () => {
      offsetToRestore.current = null;
      for (const type of INPUT_EVENTS) window.removeEventListener(type, stopRestoring, true);
      clearTimeout(resizeEnd);
      window.removeEventListener('resize', resize);
      restoration.endViewportResize(accountId);
    };
  }, [accountId, restoration, restore]);

  const listProps = useMemo(
    () => ({
      onContentSizeChange(): void {
        restoration.markContentMeasured(accountId);
        restore();
      },
      onLayout({ nativeEvent }: LayoutChangeEvent): void {
        restoration.markViewportMeasured(accountId, nativeEvent.layout.height);
        restore();
      },
      onScroll({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>): void {
        if (!restoration.acceptsScroll(accountId)) return;
        const { contentOffset, contentSize, layoutMeasurement } = nativeEvent;
        const offset = Math.max(0, contentOffset.y);
        const saved = desktopShellWindowState.get(accountId).navigation.scrollOffset;
        const isClamp = isDesktopNavigationResizeClamp(
          offset,
          saved,
          contentSize.height,
          layoutMeasurement.height,
        );
        if (!isClamp) desktopShellWindowState.recordNavigationScroll(accountId, offset);
      },
    }),
    [accountId, restoration, restore],
  );

  return { listRef, listProps };
}
