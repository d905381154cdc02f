import { useEffect, useState } from 'react';
import { desktopShellWindowState } from '@/desktop/window/windowState/windowState';
import type { RoomConversationState } from '@/rooms/conversation/roomConversationState';

/**
 * On a slow line, a person should not wait longer than this for the first messages. If the service needs 300 ms for each
 * answer, a thousand messages are loaded in 4 s.
 */
const LONGEST_SEARCH_MS = 5000;

/**
 * A room's list opens at the message that the person was reading. If many messages have arrived since, that message is not
 * loaded yet, and older messages are loaded until it is. Returns whether the list has to wait for this.
 */
export function useSearchForPlace(
  accountId: string,
  roomId: string,
  shown: RoomConversationState,
  loadOlder: () => unknown,
): boolean {
  const { state, messages, hasOlder, loadingOlder, olderLoadFailed } = shown;
  const [isOver, setOver] = useState(false);
  const target = { kind: 'room', id: roomId } as const;
  const place = isOver
    ? null
    : desktopShellWindowState.getReadingPosition(accountId, target)?.place;
  const isMissing = !!place && !messages.some(({ id }) => id === place.messageId);
  const isSearching = isMissing && state === 'ready' && hasOlder && !olderLoadFailed;
  // Once the list is drawn, it never disappears again.
  if (state === 'ready' && !isSearching && !isOver) setOver(true);

  useEffect(() => {
    if (isSearching && !loadingOlder) loadOlder();
  }, [isSearching, loadingOlder, loadOlder]);
  useEffect(() => {
    if (!isSearching) return;
    const timer = setTimeout(() => setOver(true), LONGEST_SEARCH_MS);
    return () => clearTimeout(timer);
  }, [isSearching]);
  return isSearching;
}
