import { createStore } from 'zustand/vanilla';
import { setApart } from '@/chat/composer/exchangedText';
import type { RoomMember } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { cutText } from '@/model/text/cutText';
import type { RoomAttachmentSource } from '@/rooms/attachments/roomAttachmentSource';
import { dictationAtWork } from '@/voice/dictation/dictationAtWork';
import type { VoiceDraft, VoiceDraftTarget } from '@/voice/dictation/voiceDraftState';
import {
  createMentionInsertion,
  cursorAtEnd,
  getMentionQuery,
  shouldOpenMentionPicker,
  type TextSelection,
  withPlainAt,
} from './mentions';
import { standingMentions } from './roomComposerContents';
import { roomFileBlockReason, roomSendBlockReason } from './roomComposerRules';
import type { RoomWritingView } from './roomDelivery';
import { NOTHING_WRITTEN, type RoomWriting, type RoomWritingState } from './roomWriting';

interface ViewState {
  /** Where the cursor is to be put, once, after a mention. */
  selection: TextSelection | undefined;
  /** Why files that were last chosen, dropped or pasted did not join the message. */
  fileTrouble: 'failed' | 'full' | 'offline' | null;
  pickerOpen: boolean;
  menuOpen: boolean;
}

export type RoomComposerState = RoomWritingState & ViewState;

export interface RoomComposerPorts extends Omit<RoomWritingView, 'whenFree' | 'mayLeave'> {
  /** Given back by its `release`. */
  openWriting(): { writing: RoomWriting; release(): void };
  /** Asked each time. */
  situation(): { members: readonly RoomMember[]; offline: boolean };
  /** Whether the room's agents may read what is sent. */
  askConsent(): Promise<boolean>;
  /** So many letters can be typed. */
  maxLength: number;
  createDictation(target: VoiceDraftTarget): VoiceDraft;
  /** Settles once no input method is at work in the field. */
  whenWritten(): Promise<void>;
  onDictated?(): void;
}

type Change = Partial<ViewState & Pick<RoomWritingState, 'mentions'>>;

export type RoomComposerModel = ReturnType<typeof createRoomComposer>;

/** The next message of somebody who may write in a room. */
export function createRoomComposer(ports: RoomComposerPorts) {
  const store = createStore<RoomComposerState>(() => ({
    ...NOTHING_WRITTEN,
    selection: undefined,
    pickerOpen: false,
    menuOpen: false,
    fileTrouble: null,
  }));
  const { getState, setState } = store;
  const dictation = ports.createDictation({
    currentDraft: () => getState().text,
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
  /** While the composer is open. */
  let writing: RoomWriting | undefined;
  /** The field was there before the composer had opened. */
  let typedEarly = '';
  let end = () => {};
  /** The press on "send" whose message has not left the field yet. */
  let submission: Promise<void> | undefined;

  const phase = () => dictation.getState().phase;
  const canSend = () =>
    writing !== undefined && roomSendBlockReason(getState(), ports.situation().offline) === null;

  /** A mention may have led past the limit, and nothing that is added is to cut that off. */
  const withinLimit = (text: string) =>
    cutText(text, Math.max(ports.maxLength, getState().text.length));

  function write(text: string, { mentions = getState().mentions, ...view }: Change = {}): void {
    const standing = standingMentions({ text, mentions }, ports.situation().members);
    setState({ selection: undefined, ...view });
    if (writing) writing.write({ text, mentions: standing });
    else {
      typedEarly = text;
      setState({ text });
    }
  }

  /** `replaceQuery`: the name takes the place of what was typed behind the "@". */
  function mention({ id, displayAlias: alias }: RoomMember, { replaceQuery = false } = {}): void {
    const held = getState();
    const { text, selection } = createMentionInsertion(held.text, alias, replaceQuery);
    const mentions = held.mentions.some((one) => one.id === id)
      ? held.mentions.map((one) => (one.id === id ? { id, alias } : one))
      : [...held.mentions, { id, alias }];
    write(text, { mentions, selection, pickerOpen: false });
  }

  async function keepApart(returned: string): Promise<void> {
    await ports.whenWritten();
    const { text } = getState();
    const parted = setApart(text, returned);
    if (parted !== text) write(parted);
  }

  async function whenFree(): Promise<void> {
    await ports.whenWritten();
    await dictationAtWork(dictation);
  }

  /** Everybody in the room is known, and none is an agent. An empty list has yet to come. */
  function isAmongPeople(): boolean {
    const { members } = ports.situation();
    return members.length > 0 && members.every(({ principalType }) => principalType === 'human');
  }
  const mayLeave = async () => isAmongPeople() || ports.askConsent();

  /** The last words reach the text through `onDraftReady`. Tells whether none are missing. */
  async function endDictation(): Promise<boolean> {
    if (phase() !== 'listening') {
      dictation.cancelRecording();
      dictation.clearError();
      return true;
    }
    const heard = await dictation.stopRecording({ skipRefine: true });
    // A result is also lacking when nothing was said.
    return !!heard || (phase() === 'idle' && !dictation.getState().transcript);
  }

  async function enter(): Promise<void> {
    if (!(await endDictation())) return;
    await ports.whenWritten();
    if (!canSend()) return;
    write(getState().text, { menuOpen: false, pickerOpen: false, fileTrouble: null });
    writing?.enter(ports.maxLength);
  }

  return {
    ...readable(store),
    dictation,

    /** What the text field reports. */
    change(reported: string): void {
      if (phase() === 'listening') return;
      if (phase() === 'error') dictation.clearError();
      const { text, exchange, notice } = getState();
      const typed = writing?.asTyped(reported) ?? reported;
      const next = withinLimit(withPlainAt(typed));
      if (shouldOpenMentionPicker(text, next)) write(next, { pickerOpen: true, menuOpen: false });
      // Where the picker leaves the keyboard, typing on searches in it, or leads past it.
      else write(next, getMentionQuery(next) === null ? { pickerOpen: false } : {});
      // What came back on request has been seen.
      const isUnseen =
        notice !== null && exchange?.before === '' && performance.now() <= exchange.until;
      if (isUnseen) void keepApart(exchange.text);
    },

    mention,
    /** A picker's rows can still be pressed while it fades. */
    pickMention(member: RoomMember, options?: { replaceQuery: boolean }): void {
      if (getState().pickerOpen) mention(member, options);
    },
    cursorPlaced: () => setState({ selection: undefined }),
    closePicker: () => setState({ pickerOpen: false }),
    /** Closes the picker without a mention. `typed`, the text of its search, goes on in the message. */
    leavePicker(typed: string): void {
      const { pickerOpen, text } = getState();
      const longer = withinLimit(text + typed);
      // A picker that is closed again while it fades adds nothing more.
      if (pickerOpen && typed) write(longer, { pickerOpen: false, selection: cursorAtEnd(longer) });
      else setState({ pickerOpen: false });
    },
    toggleMenu: () => setState(({ menuOpen }) => ({ menuOpen: !menuOpen, pickerOpen: false })),

    async attach(pick: () => Promise<readonly RoomAttachmentSource[]>): Promise<void> {
      if (!writing) return;
      const blocked = roomFileBlockReason(getState(), ports.situation().offline);
      setState({ menuOpen: false, fileTrouble: blocked });
      if (blocked) return;
      // The picker covers the composer.
      dictation.leave();
      await writing.addFiles(pick).then(
        (tookAll) => setState({ fileTrouble: tookAll ? null : 'full' }),
        () => setState({ fileTrouble: 'failed' }),
      );
    },
    retryAttachment(id: string): void {
      if (!ports.situation().offline) writing?.retryFile(id);
    },
    removeAttachment(id: string): void {
      writing?.removeFile(id);
      setState({ fileTrouble: null });
    },

    /** What stands in the field is a message from now on, and the field is free for the next. */
    submit(): Promise<void> {
      submission ??= enter().finally(() => {
        submission = undefined;
      });
      return submission;
    },
    recall: () => writing?.recall(),

    start(): void {
      const held = ports.openWriting();
      writing = held.writing;
      const follow = () => setState(held.writing.getState());
      follow();
      end = endAll(
        held.release,
        held.writing.subscribe(follow),
        held.writing.show({ ...ports, whenFree, mayLeave }),
      );
      const early = typedEarly;
      typedEarly = '';
      if (early) write([getState().text, early].filter(Boolean).join('\n'));
      dictation.start();
    },
    leave(): Promise<unknown> | undefined {
      const heard = dictation.leave();
      return heard || submission ? Promise.all([heard, submission]) : undefined;
    },
    stop(): void {
      dictation.stop();
      end();
      writing = undefined;
    },
  };
}
