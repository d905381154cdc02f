import { useEffect, useState } from 'react';
import { textOrEmpty } from '@/model/read/fields';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { RoomAccessGate } from './access/RoomAccessGate';
import { forgetGuestDraft } from './composer/guestDrafts';
import { ScopedRoomConversationScreen } from './conversation/ScopedRoomConversationScreen';

/** A room's page in a browser: the room itself, or the gate while the browser has no access to it. */
export function GuestRoomScreen() {
  const roomId = textOrEmpty(useRouteParams().roomId);
  // A room that was unavailable stays so: it is opened anew instead.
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
