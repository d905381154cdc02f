import {
  getRoomDraft,
  hydrateRoomDraftStorage,
  type RoomDraft,
  roomDraftsWritten,
  saveRoomDraft,
  subscribeRoomDrafts,
} from '@/storage/documents/roomDrafts';

export interface RoomDraftStore {
  get(): RoomDraft | null;
  /** A draft without text and files is deleted, unless a message is being sent. */
  save(draft: RoomDraft): void;
  /** Resolves when the draft is on disk, rejects when writing failed. */
  written(): Promise<void>;
  /** The listener may also be called for changes of other drafts. */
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
