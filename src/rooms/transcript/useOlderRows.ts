import type { FlashListRef } from '@shopify/flash-list';
import { type RefObject, useState } from 'react';
import { ROOM_PAGE_SIZE } from '@/rooms/conversation/storedConversation';

/**
 * The rest of the store, the service's page after it, and those in view. With more, the reader is
 * far from the top and drawing them all would be felt.
 */
const MOST_ROWS = 3 * ROOM_PAGE_SIZE;

/**
 * FlashList keeps heights by index, so rows put in front leave every height wrong, and it holds the
 * wrong row in place. So for one drawing, which never reaches the screen, the list is to draw all
 * rows from the top down to those in view: `measuredCount` of them, until it calls `onDrawn`.
 */
export function useOlderRows<Item>(
  list: RefObject<FlashListRef<Item> | null>,
  rows: readonly { id: string }[],
) {
  const firstId = rows[0]?.id;
  const [drawnFirstId, setDrawnFirstId] = useState(firstId);
  const added = rows.findIndex(({ id }) => id === drawnFirstId);
  const count =
    added > 0 && list.current ? added + list.current.computeVisibleIndices().endIndex + 2 : 0;
  return {
    measuredCount: count > 0 && count <= MOST_ROWS ? count : null,
    onDrawn: () => setDrawnFirstId(firstId),
  };
}
