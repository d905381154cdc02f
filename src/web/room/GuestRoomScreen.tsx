import { useEffect, useState } from 'react';
import { textOrEmpty } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { RoomAccessGate } from './access/RoomAccessGate';
import { forgetGuestDraft } from './composer/guestDrafts';
import { ScopedRoomConversationScreen } from './conversation/ScopedRoomConversationScreen';

/**
 * A room's page in a browser. If this browser has no access to the room, `RoomAccessGate` is shown instead,
 * where the person can get access.
 */
export function GuestRoomScreen() {
  const roomId = textOrEmpty(useRouteParams().roomId);
  // A conversation that has become unavailable can't be used again. Counting up changes the `key`, which
  // creates a new conversation.
  const [visit, setVisit] = useState(0);
  useEffect(() => () => forgetGuestDraft(roomId), [roomId]);
  return (
    <ScopedRoomConversationScreen
      key={`${visit} ${roomId}`}
      roomId={roomId}
      unavailableFallback={
        <RoomAccessGate roomId={roomId} onReopen={() => setVisit((count) => count + 1)} />
      }
    />
  );
}
