import {
  getRoomDraft,
  hydrateRoomDraftStorage,
  type RoomDraft,
  roomDraftsWritten,
  saveRoomDraft,
  subscribeRoomDrafts,
} from '@/storage/documents/roomDrafts';

/** The stored draft of one account in one room. */
export interface RoomDraftStore {
  get(): RoomDraft | null;
  /** One without text and files is removed. */
  save(draft: RoomDraft): void;
  /** Settles when it is on disk; fails when it could not be written. */
  written(): Promise<void>;
  /** May also tell of the changes of other drafts. */
  subscribe(listener: () => void): () => void;
}

export const roomDraftStore = (accountId: string, roomId: string): RoomDraftStore => ({
  get: () => getRoomDraft(accountId, roomId),
  save: (draft) => saveRoomDraft(accountId, roomId, draft),
  written: roomDraftsWritten,
  subscribe(listener) {
    void hydrateRoomDraftStorage();
    return subscribeRoomDrafts(listener);
  },
});
