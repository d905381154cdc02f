import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { deepEqual } from '@/model/value/deepEqual';
import type { RoomAttachmentSource } from '@/rooms/attachments/roomAttachmentSource';
import type { RoomDraft, RoomMessageTrace } from '@/storage/documents/roomDrafts';
import { deliverRoomMessage, type RoomCarrier, type RoomDelivery } from './deliverRoomMessage';
import { joined, messagesIn } from './enteredMessages';
import {
  type EnteredRoomMessage,
  ROOM_MESSAGE_MAX_ATTACHMENTS,
  type RoomComposerContents,
  type RoomPendingAttachment,
  waitsForFile,
} from './roomComposerContents';
import { createRoomComposerUploads, type UploadRoomFile } from './roomComposerUploads';
import type { RoomDraftStore } from './roomDraftStore';
import { fromStored, toStored } from './storedWriting';

export interface RoomWritingState extends RoomComposerContents {
  /** They have left the field and are on their way, one after the other. */
  entered: readonly EnteredRoomMessage[];
  /** The first lines of the field, as they were entered before they came back. */
  returned: readonly EnteredRoomMessage[];
  /** Why they came back; until the next try. */
  notice: Exclude<RoomDelivery, 'sent'> | null;
}

/** A composer that shows what is written. */
export interface RoomWritingView extends RoomCarrier {
  /** Settles once the text may change without disturbing whoever writes or speaks. */
  whenFree(): Promise<void>;
  onSent(): void;
}

export interface RoomWritingPorts {
  upload: UploadRoomFile;
  /** For messages and for the cards of the strip. */
  createId(): string;
  /** Without it nothing outlasts the process. */
  drafts?: RoomDraftStore;
}

export type RoomWriting = ReturnType<typeof createRoomWriting>;

export const NOTHING_WRITTEN: RoomWritingState = {
  ...{ text: '', attachments: [], mentions: [] },
  ...{ entered: [], returned: [], notice: null },
};

const NOTICED_AFTER_MS = 1000;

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
  const views = new Set<RoomWritingView>();
  /** The one opened last, also after it has closed. */
  let carrier: RoomCarrier | undefined;
  /** The stored draft as it was last written or read here. */
  let known: RoomDraft | null = null;
  let isWorking = false;
  /** Ends the delivery under way. */
  let arrive = () => {};
  let isSaving = false;
  let isClosed = false;
  /** So many choices of files are open. */
  let choices = 0;
  /** Until when a message that has come back into an empty field may not have been noticed. */
  let unnoticedUntil = 0;

  const uploads = createRoomComposerUploads(upload, (id, end) => {
    changeCard(id, end);
    deliver();
  });

  function setState(change: Partial<RoomWritingState>): void {
    if (isClosed) return;
    store.setState(change);
    save();
  }

  function save(): void {
    isSaving = true;
    drafts?.save(toStored(getState()));
    isSaving = false;
    known = drafts?.get() ?? null;
  }

  /** Somebody else has changed the draft, as a sign-out does, or it has been read only now. */
  function restore(): void {
    const stored = drafts?.get() ?? null;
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
    const state = getState();
    setState({ ...changed(state), entered: state.entered.map(changed) });
  }

  const whenFree = () => Promise.all([...views].map((view) => view.whenFree()));

  /** It and those behind it, in front of what has been written since. */
  async function takeBack(notice: RoomWritingState['notice']): Promise<void> {
    await whenFree();
    const { entered, ...field } = getState();
    if (entered.length === 0) return;
    if (!field.text) unnoticedUntil = Date.now() + NOTICED_AFTER_MS;
    // What was to be replaced has been seen to have arrived: that is told once.
    const returned = entered.map((message) =>
      notice === 'sentBefore' ? { ...message, trace: undefined } : message,
    );
    setState({ ...joined([...entered, field]), entered: [], returned, notice });
  }

  async function deliverFirst(first: EnteredRoomMessage): Promise<void> {
    const isFirst = () => getState().entered[0]?.clientMessageId === first.clientMessageId;
    async function note(trace: RoomMessageTrace | undefined): Promise<void> {
      if (isFirst()) setState({ entered: [{ ...first, trace }, ...getState().entered.slice(1)] });
      // What cannot be stored is sent all the same.
      await drafts?.written().catch(() => {});
    }
    const lacksFile = first.attachments.some(({ status }) => status === 'failed');
    const ports = { carrier: () => carrier as RoomCarrier, note, isWanted: isFirst };
    const arrival = new Promise<'sent'>((resolve) => {
      arrive = () => resolve('sent');
    });
    const end = lacksFile
      ? 'failed'
      : await Promise.race([deliverRoomMessage(first, ports), arrival]);
    if (!isFirst()) return;
    if (end !== 'sent') return takeBack(end);
    setState({ entered: getState().entered.slice(1) });
    for (const view of views) view.onSent();
  }

  function isShown(message: EnteredRoomMessage | undefined): boolean {
    const trace = message?.trace;
    if (!trace || trace.clientMessageId !== message?.clientMessageId) return false;
    return carrier?.shows(trace) ?? false;
  }

  /** The conversation tells of a message before its answer comes, and also where that was lost. */
  async function look(): Promise<void> {
    if (isShown(getState().entered[0])) arrive();
    if (!isShown(getState().returned[0])) return;
    await whenFree();
    const { returned, notice, ...field } = getState();
    const [first, ...behind] = messagesIn(field, returned, createId);
    if (!first || !isShown(first)) return;
    setState({
      ...joined(behind),
      attachments: field.attachments.filter((card) => !first.attachments.includes(card)),
      returned: returned.slice(1),
      notice: returned.length > 1 ? notice : null,
    });
  }

  /** One thing at a time happens to what was entered. */
  function work(on: Promise<void>): void {
    isWorking = true;
    void on
      .catch(() => {})
      .then(() => {
        isWorking = false;
        deliver();
      });
  }

  function deliver(): void {
    const [first] = getState().entered;
    if (first && !isWorking && !waitsForFile(first)) work(deliverFirst(first));
  }

  const endDraft = drafts?.subscribe(restore);
  restore();

  return {
    ...readable(store),

    write(contents: Partial<RoomComposerContents>): void {
      unnoticedUntil = 0;
      setState(contents);
      // Whoever has emptied the field begins anew.
      const { text, attachments, returned } = getState();
      if (returned.length > 0 && !text && attachments.length === 0) setState({ returned: [] });
    },
    /** Whoever types on as a message comes back writes another one, and not the end of that. */
    withReturned(typed: string): string {
      const { text } = getState();
      const goesOn = typed.length > text.length && typed.startsWith(text);
      return goesOn && Date.now() < unnoticedUntil
        ? `${text}\n${typed.slice(text.length).trimStart()}`
        : typed;
    },

    /** The first still waits for a file: it comes back, with those behind it. */
    recall(): void {
      if (!isWorking) work(takeBack(null));
    },

    /** What stands in the field leaves it, except for files that could not be uploaded. */
    enter(): void {
      const { entered, returned, ...field } = getState();
      const attachments = field.attachments.filter(({ status }) => status === 'failed');
      const messages = messagesIn(field, returned, createId);
      setState({ ...NOTHING_WRITTEN, attachments, entered: [...entered, ...messages] });
      deliver();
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

    /** Gives the end of the view. */
    show(view: RoomWritingView): () => void {
      views.add(view);
      carrier = view;
      void look();
      return endAll(() => void views.delete(view), view.subscribe(look));
    },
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
      endDraft?.();
      uploads.stop();
      store.setState(NOTHING_WRITTEN);
    },
  };
}
