import { createStore } from 'zustand/vanilla';
import {
  type ExchangedText,
  exchanged,
  fieldLags,
  typedUnseen,
} from '@/chat/composer/exchangedText';
import { readable } from '@/model/screen/screenModel';
import { deepEqual } from '@/model/value/deepEqual';
import type { RoomAttachmentSource } from '@/rooms/attachments/roomAttachmentSource';
import type { RoomDraft } from '@/storage/documents/roomDrafts';
import type { RoomMessageEnd } from './deliverRoomMessage';
import { joined, messagesIn, withinLimits } from './enteredMessages';
import {
  type EnteredRoomMessage,
  ROOM_MESSAGE_MAX_ATTACHMENTS,
  type RoomComposerContents,
  type RoomPendingAttachment,
} from './roomComposerContents';
import { createRoomComposerUploads, type UploadRoomFile } from './roomComposerUploads';
import { createRoomDelivery } from './roomDelivery';
import type { RoomDraftStore } from './roomDraftStore';
import { fromStored, toStored } from './storedWriting';

export interface RoomWritingState extends RoomComposerContents {
  /** They have left the field and are on their way, one after the other. */
  entered: readonly EnteredRoomMessage[];
  /** The first lines of the field, as they were entered before they came back. */
  returned: readonly EnteredRoomMessage[];
  /** Why they came back; until the next try. */
  notice: Exclude<RoomMessageEnd, 'sent'> | null;
  /** By a message that left the field or came back. */
  exchange: ExchangedText | null;
}

interface RoomWritingPorts {
  upload: UploadRoomFile;
  /** For messages and for the cards of the strip. */
  createId(): string;
  drafts: RoomDraftStore;
}

export type RoomWriting = ReturnType<typeof createRoomWriting>;

export const NOTHING_WRITTEN: RoomWritingState = {
  text: '',
  attachments: [],
  mentions: [],
  entered: [],
  returned: [],
  notice: null,
  exchange: null,
};

/**
 * What a person writes in a room, whether the room is on the screen or not.
 *
 *     field ──Enter──▶ entered ──one at a time──▶ the room
 *       ▲                 │
 *       └──refused: it and those behind it
 *
 * All of it stands in the stored draft, and after a start in the field again.
 */
export function createRoomWriting({ upload, createId, drafts }: RoomWritingPorts) {
  const store = createStore<RoomWritingState>(() => NOTHING_WRITTEN);
  const { getState } = store;
  /** The stored draft as it was last written or read here. */
  let known: RoomDraft | null = null;
  let isSaving = false;
  let isClosed = false;
  /** So many choices of files are open. */
  let choices = 0;

  const uploads = createRoomComposerUploads(upload, (id, end) => {
    changeCard(id, end);
    delivery.goOn();
  });

  function setState(change: Partial<RoomWritingState>): void {
    if (isClosed) return;
    store.setState(change);
    save();
  }

  function save(): void {
    isSaving = true;
    drafts.save(toStored(getState()));
    isSaving = false;
    known = drafts.get();
  }

  /** Somebody else has changed the draft, as a sign-out does, or it has been read only now. */
  function restore(): void {
    const stored = drafts.get();
    if (isSaving || deepEqual(stored, known)) return;
    known = stored;
    uploads.stop();
    store.setState({ ...NOTHING_WRITTEN, ...(stored && fromStored(stored, createId)) });
  }

  function changeCard(id: string, change: Partial<RoomPendingAttachment>): void {
    const changed = <Part extends RoomComposerContents>(part: Part): Part => ({
      ...part,
      attachments: part.attachments.map((card) => (card.id === id ? { ...card, ...change } : card)),
    });
    const { entered, returned, ...field } = getState();
    setState({
      ...changed(field),
      entered: entered.map(changed),
      returned: returned.map(changed),
    });
  }

  const asNew = (message: EnteredRoomMessage): EnteredRoomMessage =>
    message.trace ? { ...message, clientMessageId: createId(), trace: undefined } : message;

  const delivery = createRoomDelivery({
    getState,
    setState,
    createId,
    written: drafts.written,
  });
  const endDraft = drafts.subscribe(restore);
  restore();

  return {
    ...readable(store),

    write(contents: Partial<RoomComposerContents>): void {
      setState(contents);
      // Whoever has emptied the field begins anew.
      const { text, attachments, returned, notice } = getState();
      if (returned.length === 0 || text || attachments.length > 0) return;
      setState({ returned: [], notice: notice === 'sentBefore' ? null : notice });
    },
    /** What the person means by a text that the field reports. */
    asTyped(reported: string): string {
      const { text, exchange } = getState();
      if (!exchange || performance.now() > exchange.until) return reported;
      store.setState({ exchange: { ...exchange, before: reported } });
      return fieldLags ? typedUnseen(reported, text, exchange.before) : reported;
    },

    /** What stands in the field leaves it, except for files that could not be uploaded. */
    enter(maxLength: number): void {
      const { entered, returned, ...field } = getState();
      const attachments = field.attachments.filter(({ status }) => status === 'failed');
      // Whoever has been told that the former wording has arrived wants this one in the room too.
      const again = field.notice === 'sentBefore' ? returned.map(asNew) : returned;
      const messages = messagesIn(field, again, createId).flatMap((message) =>
        withinLimits(message, maxLength, createId),
      );
      setState({
        ...NOTHING_WRITTEN,
        attachments,
        entered: [...entered, ...messages],
        exchange: exchanged(field.text, ''),
      });
      delivery.goOn();
    },

    /**
     * Takes as many as there is room for, also when the room was closed while they were chosen, and
     * tells whether that was all. Fails as the choice does.
     */
    async addFiles(choose: () => Promise<readonly RoomAttachmentSource[]>): Promise<boolean> {
      choices += 1;
      const sources = await choose().finally(() => {
        choices -= 1;
      });
      if (isClosed) return true;
      const { attachments } = getState();
      const cards = sources
        .slice(0, Math.max(0, ROOM_MESSAGE_MAX_ATTACHMENTS - attachments.length))
        .map((source): RoomPendingAttachment => {
          return { ...source, id: createId(), attachmentId: null, status: 'uploading' };
        });
      setState({ attachments: [...attachments, ...cards] });
      cards.forEach(uploads.begin);
      return cards.length === sources.length;
    },
    /** Nothing happens to a file that has not failed. */
    retryFile(id: string): void {
      const card = getState().attachments.find((one) => one.id === id && one.status === 'failed');
      if (!card) return;
      changeCard(id, { status: 'uploading' });
      uploads.begin(card);
    },
    removeFile(id: string): void {
      uploads.callOff(id);
      setState({ attachments: getState().attachments.filter((card) => card.id !== id) });
    },

    unfinishedFiles: () =>
      joined([...getState().entered, getState()]).attachments.filter(
        ({ status }) => status !== 'ready',
      ),
    /** The person is back. Their words must not leave without the files as if there had been none. */
    takeCutOff(files: readonly RoomPendingAttachment[]): void {
      // After a sign-out that was asked for, no words are left.
      if (!known || files.length === 0) return;
      const failed = files.map((card) => ({ ...card, status: 'failed' as const }));
      setState({ attachments: [...getState().attachments, ...failed] });
    },

    show: delivery.show,
    recall: delivery.recall,
    /** Something of it lives in no draft. */
    get isUnfinished(): boolean {
      const { entered, attachments } = getState();
      return (
        choices > 0 || entered.length > 0 || attachments.some(({ status }) => status !== 'ready')
      );
    },
    /** What is on its way ends here; the stored draft stays. */
    close(): void {
      isClosed = true;
      endDraft();
      uploads.stop();
      store.setState(NOTHING_WRITTEN);
    },
  };
}
