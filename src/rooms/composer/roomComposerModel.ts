import { createStore } from 'zustand/vanilla';
import type { RoomMember, RoomMessageDraft } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import { cutText } from '@/model/text/cutText';
import type { RoomAttachmentSource } from '@/rooms/attachments/roomAttachmentSource';
import type { VoiceDraft, VoiceDraftTarget } from '@/voice/dictation/voiceDraftState';
import {
  createMentionInsertion,
  getMentionQuery,
  shouldOpenMentionPicker,
  type TextSelection,
  withPlainAt,
} from './mentions';
import { type RoomComposerContents, standingMentions } from './roomComposerContents';
import { createRoomComposerDraft } from './roomComposerDraft';
import { canAddRoomAttachments, roomSendBlockReason } from './roomComposerRules';
import { createRoomComposerUploads, type UploadRoomFile } from './roomComposerUploads';
import type { RoomDraftStore } from './roomDraftStore';

export interface RoomComposerState extends RoomComposerContents {
  /** Where the cursor is to be put, once, after a mention. */
  selection: TextSelection | undefined;
  sending: boolean;
  /** Until the next try. */
  sendError: boolean;
  /** The last choice of files brought nothing, and not because the person called it off. */
  pickFailed: boolean;
  pickerOpen: boolean;
  menuOpen: boolean;
}

export interface RoomComposerPorts {
  /** Asked each time. */
  situation(): { members: readonly RoomMember[]; offline: boolean };
  /** Must succeed whenever the service has taken the message, also after the screen has closed. */
  send(message: RoomMessageDraft): Promise<unknown>;
  upload: UploadRoomFile;
  /** Whether the room's agents may read what is sent. */
  askConsent(): Promise<boolean>;
  /** For messages and for the cards of the strip. */
  createId(): string;
  /** Of what is typed. */
  maxLength: number;
  /** Without it nothing outlasts the composer. */
  drafts?: RoomDraftStore;
  createDictation(target: VoiceDraftTarget): VoiceDraft;
  onSent?(): void;
  onDictated?(): void;
}

export type RoomComposerModel = ReturnType<typeof createRoomComposer>;

/** The next message of somebody who may write in a room. */
export function createRoomComposer(ports: RoomComposerPorts) {
  const store = createStore<RoomComposerState>(() => ({
    text: '',
    attachments: [],
    mentions: [],
    selection: undefined,
    sending: false,
    sendError: false,
    pickFailed: false,
    pickerOpen: false,
    menuOpen: false,
  }));
  const draft = createRoomComposerDraft(store, ports.drafts, ports.createId);
  const uploads = createRoomComposerUploads(store, ports.upload, ports.createId);
  const dictation = ports.createDictation({
    currentDraft: () => store.getState().text,
    subscribe: store.subscribe,
    onListeningTextChange(text) {
      const heard = withinLimit(text);
      write(heard);
      // Nobody is to go on speaking to a full field.
      if (heard !== text) void dictation.stopRecording();
    },
    onDraftReady(result) {
      write(withinLimit(result.draft));
      ports.onDictated?.();
    },
  });
  let endDraft: (() => void) | undefined;
  /** From the press on; `sending` shows only once the message leaves. */
  let isLocked = false;

  const isOpen = () => endDraft !== undefined;
  const phase = () => dictation.getState().phase;
  const canAttach = () =>
    isOpen() && canAddRoomAttachments(store.getState(), ports.situation().offline);
  const canSend = () =>
    isOpen() && roomSendBlockReason(store.getState(), ports.situation().offline) === null;

  /** A mention may have led past the limit, and nothing that is added is to cut that off. */
  const withinLimit = (text: string) =>
    cutText(text, Math.max(ports.maxLength, store.getState().text.length));

  function write(text: string, more: Partial<RoomComposerState> = {}): void {
    const { mentions = store.getState().mentions } = more;
    const standing = standingMentions({ text, mentions }, ports.situation().members);
    store.setState({ selection: undefined, ...more, text, mentions: standing });
  }

  /** `replaceQuery`: the name takes the place of what was typed behind the "@". */
  function mention({ id, displayAlias: alias }: RoomMember, { replaceQuery = false } = {}): void {
    const held = store.getState();
    const { text, selection } = createMentionInsertion(held.text, alias, replaceQuery);
    const mentions = held.mentions.some((one) => one.id === id)
      ? held.mentions.map((one) => (one.id === id ? { id, alias } : one))
      : [...held.mentions, { id, alias }];
    write(text, { mentions, selection, pickerOpen: false });
  }

  async function send(): Promise<void> {
    if (!canSend()) return;
    const hasAgent = ports.situation().members.some((member) => member.principalType === 'agent');
    if (hasAgent && !((await ports.askConsent()) && canSend())) return;

    write(store.getState().text, {
      ...{ sending: true, sendError: false },
      ...{ pickFailed: false, menuOpen: false },
    });
    const message = draft.outgoing();
    try {
      await ports.send(message);
    } catch {
      store.setState({ sending: false, sendError: true });
      return;
    }
    draft.delivered(message);
    store.setState({ sending: false });
    if (isOpen()) ports.onSent?.();
  }

  return {
    ...readable(store),
    dictation,

    /** What the text field reports. */
    change(typed: string): void {
      if (phase() === 'listening') return;
      if (phase() === 'error') dictation.clearError();
      const { text } = store.getState();
      const next = withinLimit(withPlainAt(typed));
      if (shouldOpenMentionPicker(text, next)) write(next, { pickerOpen: true, menuOpen: false });
      // Where the picker leaves the keyboard, typing on searches in it, or leads past it.
      else write(next, getMentionQuery(next) === null ? { pickerOpen: false } : {});
    },

    mention,
    /** A picker's rows can still be pressed while it fades. */
    pickMention(member: RoomMember, options?: { replaceQuery: boolean }): void {
      if (store.getState().pickerOpen) mention(member, options);
    },
    cursorPlaced: () => store.setState({ selection: undefined }),
    closePicker: () => store.setState({ pickerOpen: false }),
    toggleMenu: () =>
      store.setState(({ menuOpen }) => ({ menuOpen: !menuOpen, pickerOpen: false })),

    async attach(pick: () => Promise<readonly RoomAttachmentSource[]>): Promise<void> {
      if (!canAttach()) return;
      store.setState({ menuOpen: false, pickFailed: false });
      // The picker covers the composer.
      dictation.leave();
      try {
        const sources = await pick();
        if (isOpen()) uploads.add(sources);
      } catch {
        store.setState({ pickFailed: true });
      }
    },
    retryAttachment(id: string): void {
      const { sending } = store.getState();
      if (!sending && !ports.situation().offline) uploads.retry(id);
    },
    removeAttachment(id: string): void {
      uploads.remove(id);
      store.setState({ pickFailed: false });
    },

    async submit(): Promise<void> {
      if (isLocked) return;
      isLocked = true;
      try {
        // Its last words reach the text through `onDraftReady`.
        if (phase() === 'listening') await dictation.stopRecording({ skipRefine: true });
        else dictation.cancelRecording();
        await send();
      } finally {
        isLocked = false;
      }
    },

    start(): void {
      endDraft = draft.follow();
      dictation.start();
    },
    stop(): void {
      dictation.stop();
      endDraft?.();
      endDraft = undefined;
      uploads.stop();
    },
  };
}
