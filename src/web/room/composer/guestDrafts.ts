import type { RoomDraftStore } from '@/rooms/composer/roomDraftStore';
import type { RoomDraft } from '@/storage/documents/roomDrafts';

let current: { roomId: string; guestId: string; draft: RoomDraft | null } | undefined;

/** A guest's unsent text, kept in the page's memory until another guest signs in. */
export function guestDraftStore(roomId: string, guestId: string): RoomDraftStore {
  if (current?.roomId !== roomId || current.guestId !== guestId)
    current = { roomId, guestId, draft: null };
  const own = current;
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
  if (current?.roomId === roomId) current = undefined;
}
