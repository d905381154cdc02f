import type { RoomDraftStore } from '@/rooms/composer/roomDraftStore';
import type { RoomDraft } from '@/storage/documents/roomDrafts';

let held: { roomId: string; guestId: string; draft: RoomDraft | null } | undefined;

/**
 * What a guest has written in a room and not sent. It waits in the page's memory until the same guest
 * is let in again; that of another guest takes its place.
 */
export function guestDraftStore(roomId: string, guestId: string): RoomDraftStore {
  if (held?.roomId !== roomId || held.guestId !== guestId) held = { roomId, guestId, draft: null };
  const own = held;
  return {
    get: () => own.draft,
    save(draft) {
      own.draft = draft;
    },
    written: async () => {},
    subscribe: () => () => {},
  };
}

/** The guest has left the room's page. */
export function forgetGuestDraft(roomId: string): void {
  if (held?.roomId === roomId) held = undefined;
}
