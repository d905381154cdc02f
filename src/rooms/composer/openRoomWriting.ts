import { createRoomClientMessageId } from '@/model/room/roomSequence';
import { uploadRoomAttachment } from '@/rooms/attachments/uploadRoomAttachment';
import { useAuthStore } from '@/service/sign-in/authStore';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { roomDraftStore } from './roomDraftStore';
import { createRoomWriting, type RoomWriting } from './roomWriting';

interface SharedWriting {
  writing: RoomWriting;
  users: number;
}

const writings = new Map<string, SharedWriting>();

function close(key: string): void {
  writings.get(key)?.writing.close();
  writings.delete(key);
}

export const closeRoomWritings = (): void => [...writings.keys()].forEach(close);

// When the signed-in account changes, all writings are closed, so that no message is sent in the
// name of the wrong account.
useAuthStore.subscribe(({ user }, before) => {
  if (user?.id !== before.user?.id) closeRoomWritings();
});

/**
 * Opens the _writing_ of a room, that is its draft and outgoing messages. All composers of the room
 * share the same object. When the last composer releases the writing, it is closed, unless a
 * message is still being sent or a file uploaded.
 */
export function shareRoomWriting(key: string, create: () => RoomWriting) {
  const shared = writings.get(key) ?? { writing: create(), users: 0 };
  writings.set(key, shared);
  shared.users += 1;
  return {
    writing: shared.writing,
    release(): void {
      shared.users -= 1;
      const isLast = shared.users === 0 && writings.get(key) === shared;
      if (isLast && !shared.writing.isUnfinished) close(key);
    },
  };
}

/** The drafts and outgoing messages of the signed-in account in a room. */
export const openRoomWriting = (accountId: string, roomId: string) =>
  shareRoomWriting(JSON.stringify([accountId, roomId]), () =>
    createRoomWriting({
      upload: (source, signal) => uploadRoomAttachment(roomId, source, signal),
      findFile: (attachmentId) => roomAccountClient.getAttachmentDownload(roomId, attachmentId),
      createId: createRoomClientMessageId,
      drafts: roomDraftStore(accountId, roomId),
    }),
  );
