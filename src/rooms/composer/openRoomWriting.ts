import { createRoomClientMessageId } from '@/model/room/roomSequence';
import { uploadRoomAttachment } from '@/rooms/attachments/uploadRoomAttachment';
import { useAuthStore } from '@/service/sign-in/authStore';
import type { RoomPendingAttachment } from './roomComposerContents';
import { roomDraftStore } from './roomDraftStore';
import { createRoomWriting, type RoomWriting } from './roomWriting';

interface Held {
  writing: RoomWriting;
  holders: number;
}

const writings = new Map<string, Held>();
/** The files whose upload was cut off by a sign-out, until the same account is back. */
const cutOff = new Map<string, readonly RoomPendingAttachment[]>();

function close(key: string): void {
  writings.get(key)?.writing.close();
  writings.delete(key);
}

export const closeRoomWritings = (): void => [...writings.keys()].forEach(close);

// After a change of account, the messages of the former one must not be sent in the name of the new
// one.
useAuthStore.subscribe(({ user }, before) => {
  if (user?.id === before.user?.id) return;
  for (const [key, { writing }] of writings) cutOff.set(key, writing.unfinishedFiles());
  closeRoomWritings();
});

function open(create: () => RoomWriting, key: string): RoomWriting {
  const writing = create();
  writing.restoreUploads(cutOff.get(key) ?? []);
  cutOff.delete(key);
  return writing;
}

/**
 * Opens the writing of a room, which all composers of the room share. It is closed when the last
 * composer has released it and nothing is being sent or uploaded.
 */
export function shareRoomWriting(key: string, create: () => RoomWriting) {
  const held = writings.get(key) ?? { writing: open(create, key), holders: 0 };
  writings.set(key, held);
  held.holders += 1;
  return {
    writing: held.writing,
    release(): void {
      held.holders -= 1;
      const isLast = held.holders === 0 && writings.get(key) === held;
      if (isLast && !held.writing.isUnfinished) close(key);
    },
  };
}

/** The drafts and outgoing messages of the signed-in account in a room. */
export const openRoomWriting = (accountId: string, roomId: string) =>
  shareRoomWriting(JSON.stringify([accountId, roomId]), () =>
    createRoomWriting({
      upload: (source, signal) => uploadRoomAttachment(roomId, source, signal),
      createId: createRoomClientMessageId,
      drafts: roomDraftStore(accountId, roomId),
    }),
  );
