import { describeFailure } from '@/i18n/describeFailure';
import { keyedQueue } from '@/model/async/keyedQueue';
import { untilAnswered } from '@/model/async/untilAnswered';
import { getAppActivity } from '@/platform/appState';
import { chosenFiles } from '@/rooms/attachments/chosenFiles';
import type { RoomAttachmentSource } from '@/rooms/attachments/roomAttachmentSource';
import { UnsuitableFileError } from '@/rooms/attachments/uploadRoomAttachmentWith';
import type { RoomPendingAttachment } from './roomComposerContents';

/**
 * An upload fails when its transfer has broken this often. The service has answered before each transfer, so perhaps a
 * firewall blocks only the storage, and the person must be told.
 */
const MOST_BREAKS = 6;

/** Resolves to the service's id of the file. The signal fires when the file is no longer needed. */
export type UploadRoomFile = (source: RoomAttachmentSource, signal: AbortSignal) => Promise<string>;

/**
 * Uploads the files of a room's messages one at a time, because each is loaded into memory as a
 * whole.
 */
export function createRoomComposerUploads(
  upload: UploadRoomFile,
  /** Called when an upload has ended, but not if it was cancelled. */
  settle: (id: string, end: Partial<RoomPendingAttachment>) => void,
) {
  const queue = keyedQueue();
  const unfinished = new Map<string, AbortController>();

  function cancel(id: string): void {
    unfinished.get(id)?.abort();
    unfinished.delete(id);
  }

  return {
    begin(card: RoomPendingAttachment): void {
      const controller = new AbortController();
      unfinished.set(card.id, controller);
      const end = (change: Partial<RoomPendingAttachment>) => {
        if (unfinished.get(card.id) !== controller) return;
        unfinished.delete(card.id);
        settle(card.id, change);
      };
      let breaks = 0;
      async function send(): Promise<string | null> {
        // The person may have removed the file while it waited.
        if (controller.signal.aborted) return null;
        return upload(card, controller.signal).catch((error) => {
          // In the background, the phone itself breaks connections.
          if (getAppActivity() !== 'background') breaks += 1;
          throw error;
        });
      }
      queue
        .run('upload', () => untilAnswered(send, () => breaks < MOST_BREAKS))
        .then(
          (attachmentId) => {
            // The conversation shows a sent picture from its local file.
            if (attachmentId && card.uri) chosenFiles.set(attachmentId, card.uri);
            end({ attachmentId, status: 'ready' });
          },
          (error) => {
            const isUnsuitable = error instanceof UnsuitableFileError;
            end({ status: 'failed', failure: describeFailure(error), isUnsuitable });
          },
        );
    },
    cancel,
    stop: (): void => [...unfinished.keys()].forEach(cancel),
  };
}
