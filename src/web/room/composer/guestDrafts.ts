import type { RoomDraftStore } from '@/rooms/composer/roomDraftStore';
import type { RoomDraft } from '@/storage/documents/roomDrafts';

let held: { roomId: string; guestId: string; draft: RoomDraft | null } | undefined;

/** A guest's unsent text, kept in the page's memory until another guest signs in. */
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

/** Call this when the guest leaves the room's page. */
export function forgetGuestDraft(roomId: string): void {
  if (held?.roomId === roomId) held = undefined;
}
