import { useCallback, useEffect, useReducer } from 'react';
import { textOrEmpty } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { RoomAccessGate } from './access/RoomAccessGate';
import { forgetGuestDrafts } from './composer/guestDrafts';
import { ScopedRoomConversationScreen } from './conversation/ScopedRoomConversationScreen';

/**
 * A room's page in a browser. If this browser has no access to the room, `RoomAccessGate` is shown instead,
 * where the person can get access.
 */
export function GuestRoomScreen() {
  const roomId = textOrEmpty(useRouteParams().roomId);
  // A conversation that has become unavailable can't be used again. Counting up changes the `key`, which
  // creates a new conversation.
  const [{ visit, isOtherGuest }, openAgain] = useReducer(
    (last, isOtherGuest: boolean) => ({ visit: last.visit + 1, isOtherGuest }),
    { visit: 0, isOtherGuest: false },
  );
  const welcomeOtherGuest = useCallback(() => openAgain(true), []);
  useEffect(() => forgetGuestDrafts, []);
  return (
    <ScopedRoomConversationScreen
      key={`${visit} ${roomId}`}
      roomId={roomId}
      namesGuest={isOtherGuest}
      onOtherGuest={welcomeOtherGuest}
      unavailableFallback={<RoomAccessGate roomId={roomId} onReopen={() => openAgain(false)} />}
    />
  );
}
