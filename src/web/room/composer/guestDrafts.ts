import type { RoomDraftStore } from '@/rooms/composer/roomDraftStore';
import type { RoomDraft } from '@/storage/documents/roomDrafts';

/** By room and guest. */
const drafts = new Map<string, Map<string, RoomDraft>>();

/** A guest's unsent text. Several guests may share the page, and each gets only their own text. */
export function guestDraftStore(roomId: string, guestId: string): RoomDraftStore {
  const ofRoom = drafts.get(roomId) ?? new Map<string, RoomDraft>();
  drafts.set(roomId, ofRoom);
  return {
    get: () => ofRoom.get(guestId) ?? null,
    save: (draft) => void ofRoom.set(guestId, draft),
    written: async () => {},
    subscribe: () => () => {},
  };
}

/** Call this when the room's page closes. */
export const forgetGuestDrafts = (roomId: string): void => void drafts.delete(roomId);
