import { createRoomClientMessageId } from '@/model/room/roomSequence';
import { uploadRoomAttachment } from '@/rooms/attachments/uploadRoomAttachment';
import { useAuthStore } from '@/service/sign-in/authStore';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import type { RoomPendingAttachment } from './roomComposerContents';
import { roomDraftStore } from './roomDraftStore';
import { createRoomWriting, type RoomWriting } from './roomWriting';

interface SharedWriting {
  writing: RoomWriting;
  users: number;
}

const writings = new Map<string, SharedWriting>();
/**
 * The files whose upload was interrupted because the sign-in expired or another account signed in.
 * They are kept until the same account has signed in again.
 */
const interrupted = new Map<string, readonly RoomPendingAttachment[]>();

function close(key: string): void {
  writings.get(key)?.writing.close();
  writings.delete(key);
}

export const closeRoomWritings = (): void => [...writings.keys()].forEach(close);

// When the signed-in account changes, all writings are closed, so that no message is sent in the
// name of the wrong account.
useAuthStore.subscribe(({ user }, before) => {
  if (user?.id === before.user?.id) return;
  for (const [key, { writing }] of writings) interrupted.set(key, writing.unfinishedFiles());
  closeRoomWritings();
});

function open(create: () => RoomWriting, key: string): RoomWriting {
  const writing = create();
  writing.restoreUploads(interrupted.get(key) ?? []);
  interrupted.delete(key);
  return writing;
}

/**
 * Opens the _writing_ of a room, that is its draft and outgoing messages. All composers of the room
 * share the same object. When the last composer releases the writing, it is closed, unless a
 * message is still being sent or a file uploaded.
 */
export function shareRoomWriting(key: string, create: () => RoomWriting) {
  const shared = writings.get(key) ?? { writing: open(create, key), users: 0 };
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
