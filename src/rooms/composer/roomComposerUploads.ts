import { keyedQueue } from '@/model/async/keyedQueue';
import type { RoomAttachmentSource } from '@/rooms/attachments/roomAttachmentSource';
import { ROOM_MESSAGE_MAX_ATTACHMENTS, type RoomPendingAttachment } from './roomComposerContents';

type Attachments = { attachments: readonly RoomPendingAttachment[] };

/** Gives the service's id of the file. The signal fires when nobody wants the file any more. */
export type UploadRoomFile = (source: RoomAttachmentSource, signal: AbortSignal) => Promise<string>;

/** The strip of a composer. Its files go up one after the other: each is held whole in memory. */
export function createRoomComposerUploads(
  strip: { getState(): Attachments; setState(state: Attachments): void },
  upload: UploadRoomFile,
  createId: () => string,
) {
  const turns = keyedQueue();
  const unfinished = new Map<string, AbortController>();
  const held = () => strip.getState().attachments;

  function settle(id: string, attachmentId: string | null): void {
    if (!unfinished.delete(id)) return;
    const status = attachmentId ? 'ready' : 'failed';
    strip.setState({
      attachments: held().map((card) =>
        card.id === id ? { ...card, attachmentId, status } : card,
      ),
    });
  }

  function enqueue(card: RoomPendingAttachment): void {
    const need = new AbortController();
    unfinished.set(card.id, need);
    turns
      .run('upload', () => (need.signal.aborted ? null : upload(card, need.signal)))
      .catch(() => null)
      .then((attachmentId) => settle(card.id, attachmentId));
  }

  function callOff(id: string): void {
    unfinished.get(id)?.abort();
    settle(id, null);
  }

  return {
    /** Takes as many as there is room for. */
    add(sources: readonly RoomAttachmentSource[]): void {
      const cards = sources
        .slice(0, Math.max(0, ROOM_MESSAGE_MAX_ATTACHMENTS - held().length))
        .map((source): RoomPendingAttachment => {
          return { ...source, id: createId(), attachmentId: null, status: 'uploading' };
        });
      strip.setState({ attachments: [...held(), ...cards] });
      cards.forEach(enqueue);
    },
    /** Nothing happens to a file that has not failed. */
    retry(id: string): void {
      const failed = held().find((card) => card.id === id && card.status === 'failed');
      if (!failed) return;
      const card: RoomPendingAttachment = { ...failed, status: 'uploading' };
      strip.setState({ attachments: held().map((one) => (one === failed ? card : one)) });
      enqueue(card);
    },
    remove(id: string): void {
      callOff(id);
      strip.setState({ attachments: held().filter((card) => card.id !== id) });
    },
    stop: (): void => [...unfinished.keys()].forEach(callOff),
  };
}
