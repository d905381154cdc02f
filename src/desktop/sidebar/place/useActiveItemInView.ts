import type { FlashListRef, ViewToken } from '@shopify/flash-list';
import { type RefObject, useCallback, useEffect, useRef } from 'react';
import type { SidebarTreeItem } from '@/desktop/sidebar/sidebarTree';
import { isDesktopWorkspaceRoot } from '@/desktop/window/place/recoveryHref';

interface Shown {
  items: readonly SidebarTreeItem[];
  activeKey: string | null;
  pathname: string;
}

/**
 * Scrolls once to the row of a newly opened page, unless that row is visible. For the page that opens at the
 * start, the list does not scroll to the row, but to its remembered offset. Returns the list's
 * `onViewableItemsChanged`.
 */
export function useActiveItemInView(
  { items, activeKey, pathname }: Shown,
  listRef: RefObject<FlashListRef<SidebarTreeItem> | null>,
) {
  const handledKey = useRef<string | null>(null);
  /**
   * The page that is open at the start, or null after the person has left this page. The root page only
   * redirects, so the page to which it redirects counts instead.
   */
  const startPath = useRef<string | null>(pathname);
  const keysInView = useRef<ReadonlySet<string>>(new Set());

  useEffect(() => {
    const start = startPath.current;
    if (start !== null && start !== pathname) {
      startPath.current = isDesktopWorkspaceRoot(start) ? pathname : null;
    }
    if (!activeKey || activeKey === handledKey.current) return;
    const index = items.findIndex(({ key }) => key === activeKey);
    if (index < 0) return;
    handledKey.current = activeKey;
    if (startPath.current !== null || keysInView.current.has(activeKey)) return;
    const frame = requestAnimationFrame(() => {
      void listRef.current?.scrollToIndex({ index, viewPosition: 0.5, animated: false });
    });
    return () => cancelAnimationFrame(frame);
  }, [items, activeKey, pathname, listRef]);

  return useCallback(({ viewableItems }: { viewableItems: ViewToken<SidebarTreeItem>[] }) => {
    keysInView.current = new Set(viewableItems.map(({ item }) => item.key));
  }, []);
}
