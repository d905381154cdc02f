import type { ChatSession } from '@/chat/session/chatSession';
import type { ChatAddress } from '@/chat/session/chatSessionContext';
import type { ChatUploads } from '@/chat/uploads/chatUploads';
import { isUnfinished } from '@/chat/uploads/uploadTask';
import { endAll } from '@/model/screen/whenever';
import { deepEqual } from '@/model/value/deepEqual';
import {
  type ChatDraft,
  flushChatDraftStorage,
  getChatDraft,
  getChatDrafts,
  removeChatDraft,
  saveChatDraft,
  subscribeChatDrafts,
} from '@/storage/documents/chatDrafts';
import {
  flushChatOutboundStorage,
  getChatOutboundMessages,
  isChatSessionDeleted,
} from '@/storage/documents/chatOutbound';
import { draftOriginOf } from '@/sync/account/localSessionDraft';
import { advanceOutgoingMessage } from '@/sync/outbound/advanceOutgoingMessage';
import {
  type ComposerContents,
  contentsOfDraft,
  joinContents,
  mergeFailedSend,
  NO_CONTENTS,
  toPersistedDraft,
} from './composerContents';
import { createComposerField } from './composerField';
import { draftAfterRestart, readStoredContents } from './storedContents';

/** What the draft notes about messages whose text moves to the outbound cache or back (see `ChatDraft`). */
type Moving = Pick<ChatDraft, 'becomes' | 'leaving' | 'returned' | 'isOverdue'>;

const EMPTY: ChatDraft = { text: '', attachments: [] };

/**
 * The ids that drafts have got since the app's start. Any other id was stored by an earlier run, and the machine
 * may have a message with that id. For example, a restored backup brings back drafts that were sent after the backup.
 */
const newIds = new Set<string>();

const textOf = (draft: ChatDraft) => toPersistedDraft(contentsOfDraft(draft));

export type ComposerDraft = ReturnType<typeof createComposerDraft>;

/**
 * The contents of the composer. They are saved as the session's stored draft. If another part of the app
 * changes the stored draft, the composer shows the change.
 */
export function createComposerDraft(
  address: ChatAddress,
  uploads: Pick<
    ChatUploads,
    'getState' | 'subscribe' | 'replacePendingAttachments' | 'waitForFiles'
  >,
  newMessageId: () => string,
  session?: Pick<ChatSession, 'getState' | 'place'>,
  /** Resolves when the dictation into the field is over. Returns undefined if there is none. */
  dictation: () => Promise<void> | undefined = () => undefined,
) {
  const { accountId, sessionId } = address;
  const field = createComposerField({
    onChange: save,
    onTyped(text) {
      if (!end) typedEarly = text;
    },
  });
  const contents = (): ComposerContents => ({
    text: field.input.getState().text,
    attachments: uploads.getState().uploadTasks,
  });

  /** The stored draft as this composer has last written or read it. */
  let known = EMPTY;
  /**
   * Contents that are about to return to the composer, in front of the field's text. They wait while an
   * input method or a dictation is changing that text.
   */
  let returning: ComposerContents | null = null;
  /** The person's own draft, while the composer shows a queued message that is being edited. */
  let aside: ComposerContents | null = null;
  let isShowing = false;
  /** Text that was typed before `start`, because the field is on the screen a moment earlier. */
  let typedEarly = '';
  let end: (() => void) | undefined;

  const stored = () => getChatDraft(accountId, sessionId) ?? EMPTY;

  /**
   * The session's stored draft and unsent messages. They are not in the database, and each has a copy of the
   * session's place and origin. So this copy remains when the database is wiped.
   */
  const draftAndMessages = () => [stored(), ...getChatOutboundMessages(accountId, sessionId)];

  /**
   * The session's place: its room, agent and machine. A chat that is closed may not know its machine. Its
   * place is then read from a text that was stored while the machine was known.
   */
  function place() {
    const own = session?.place();
    return own?.machineId ? own : (draftAndMessages().find((text) => text.place)?.place ?? own);
  }

  function newDraftId(): string {
    const id = newMessageId();
    newIds.add(id);
    return id;
  }

  /**
   * The id that the draft will have as a message if it gets these contents. The machine ignores a message with an
   * id that it knows. So a draft of an earlier run keeps its id only until its text or its files change.
   */
  function idWith(draft: ComposerContents): string {
    const { becomes, ...before } = stored();
    const isUnchanged =
      !draft.attachments.some(isUnfinished) && deepEqual(toPersistedDraft(draft), textOf(before));
    return becomes && (isUnchanged || newIds.has(becomes)) ? becomes : newDraftId();
  }

  const isSessionGone = () => isChatSessionDeleted(sessionId) || !!stored().isOrphan;

  /**
   * What the person chose for a new session (agent, folder, model …). Undefined if the session was made on
   * another device or has a conversation already. If the session's record is lost, the session is made again
   * from these choices. A forced sign-out removes them from the record, so they are also read from the stored
   * texts.
   */
  function origin(): ChatDraft['origin'] {
    const record = session?.getState().session;
    if (record?.localReady) return undefined;
    return (
      (record && draftOriginOf(record)) ?? draftAndMessages().find((text) => text.origin)?.origin
    );
  }

  /** Stored with the draft. If the session is deleted, these fields tell which session gets the text. */
  const whereabouts = (): Pick<ChatDraft, 'place' | 'origin' | 'isOrphan'> =>
    isSessionGone() ? { place: place(), isOrphan: true } : { place: place(), origin: origin() };

  /**
   * Whether the session is deleted and no session of the same place can take over its text. The text is
   * then not stored, and is gone when this composer closes.
   */
  const isWithoutHeir = () => isChatSessionDeleted(sessionId) && !place();

  /**
   * Stores the draft. The ids in `Moving` are read from the stored draft each time: after a chat was
   * closed and opened again, two composers write the same draft, and neither knows which messages the
   * other has moved.
   */
  function write(draft: ComposerContents, moved: Moving = {}): void {
    if (isWithoutHeir()) return;
    const { leaving, returned, isOverdue } = stored();
    const moving = { becomes: idWith(draft), leaving, returned, isOverdue, ...moved };
    known = { ...toPersistedDraft(draft), ...moving, ...whereabouts() };
    saveChatDraft(accountId, sessionId, known);
  }

  /** The person's draft, together with the contents that are about to return to it. */
  const whole = () => {
    const draft = aside ?? contents();
    return returning ? mergeFailedSend(returning, draft) : draft;
  };

  function save(): void {
    if (end && !isShowing) write(whole());
  }

  function show({ text, attachments }: ComposerContents): void {
    isShowing = true;
    field.put(text);
    uploads.replacePendingAttachments(attachments);
    isShowing = false;
  }

  function replace(draft: ComposerContents): void {
    if (aside) aside = draft;
    else if (end) show(draft);
  }

  function bringBack(): void {
    if (!returning) return;
    const draft = whole();
    returning = null;
    if (!aside) field.exchangeText(contents().text, draft.text);
    replace(draft);
  }

  /**
   * Puts the `returning` contents into the composer as soon as neither an input method nor a dictation is
   * changing the field. Otherwise half a word would be left behind, or the dictation would end.
   */
  function bringBackSoon(): void {
    const spoken = !aside && dictation();
    if (spoken) void spoken.then(bringBackSoon);
    else if (aside) bringBack();
    else field.whenFree(bringBack);
  }

  /**
   * Shows a change of the stored draft that this composer has not made. For example, another chat of this
   * session may put a refused message back into the draft after that chat was closed.
   */
  function followStored(): void {
    const draft = stored();
    if (deepEqual(textOf(draft), textOf(known)) || (draft === EMPTY && isWithoutHeir())) return;
    known = draft;
    const { text, attachments } = readStoredContents(address);
    const own = whole().text;
    const below = own && `\n\n${own}`;
    if (text.endsWith(below) && (below || dictation())) {
      // The change has only added something in front of this composer's text. That text is left alone,
      // since the person may be in the middle of a word.
      const added = { text: text.slice(0, text.length - below.length), attachments };
      returning = joinContents([added, returning ?? NO_CONTENTS]);
      bringBackSoon();
      return;
    }
    field.whenFree(() => replace({ text, attachments }));
  }

  /** If the app ended while a text moved between the draft and the outbound cache, finishes the move. */
  function finishMoves(): void {
    const { returned, isOverdue } = stored();
    const advance = ({ id }: { id: string }, type: 'withdrawn' | 'refused') =>
      advanceOutgoingMessage({ accountId, sessionId, id }, { type });
    for (const message of getChatOutboundMessages(accountId, sessionId))
      if (returned?.includes(message.id)) advance(message, 'withdrawn');

    const restart = draftAfterRestart(address, newDraftId());
    if (!restart) return;
    saveChatDraft(accountId, sessionId, { ...restart.draft, isOverdue, ...whereabouts() });
    for (const message of restart.returning) advance(message, 'refused');
    if (restart.draft.leaving.length > 0) storeLeaving().catch(() => {});
  }

  /**
   * Takes over the drafts that deleted sessions of the same agent in the same room have left. A file
   * can only be used on the machine that holds it, so a draft with files waits until this session's
   * machine is known.
   */
  function takeLeftBehind(): ComposerContents | null {
    const own = session?.place();
    if (!own || isSessionGone()) return null;
    const left = getChatDrafts(accountId).flatMap(([id, { text, ...draft }]) => {
      const { roomId, agentIdentityId, machineId } = draft.place ?? {};
      const isOwn = roomId === own.roomId && agentIdentityId === own.agentIdentityId;
      const hasFiles = draft.attachments.length > 0;
      if (!draft.isOrphan || !isOwn || id === sessionId || (hasFiles && !own.machineId)) return [];
      const attachments = machineId === own.machineId ? draft.attachments : [];
      return { id, contents: contentsOfDraft({ text, attachments }) };
    });
    // All drafts are in one document. The caller adds these texts to its own draft before the document is
    // next written. So whenever the app ends, they are in either the old or the new draft.
    for (const { id } of left) removeChatDraft(accountId, id);
    return left.length > 0 ? joinContents(left.map(({ contents }) => contents)) : null;
  }

  /** Puts the drafts of deleted sessions in front of this composer's text. */
  function inherit(): void {
    const left = end && takeLeftBehind();
    if (!left) return;
    returning = joinContents([left, returning ?? NO_CONTENTS]);
    write(whole());
    bringBackSoon();
  }

  /**
   * Like `inherit`, but before anybody can have typed here. The inherited text becomes this session's
   * draft at once, and the person can go on with the sentence.
   */
  function inheritFirst(): void {
    const left = takeLeftBehind();
    if (!left) return;
    const draft = joinContents([left, readStoredContents(address)]);
    const saved = { ...stored(), ...toPersistedDraft(draft), becomes: idWith(draft) };
    saveChatDraft(accountId, sessionId, { ...saved, ...whereabouts() });
  }

  /**
   * Waits until the sent messages are on disk in the outbound cache, then removes them from the draft's
   * `leaving`. Rejects if they can't be stored.
   */
  async function storeLeaving(): Promise<void> {
    const left = stored().leaving ?? [];
    await flushChatOutboundStorage();
    const draft = stored();
    const leaving = draft.leaving?.filter(({ id }) => !left.some((message) => message.id === id));
    saveChatDraft(accountId, sessionId, { ...draft, leaving });
    await flushChatDraftStorage().catch(() => {});
  }

  return {
    ...field.input,
    contents,
    finishMoves,
    place,
    origin,
    waitForFiles: uploads.waitForFiles,

    /** Whether the draft contains messages that could not be sent in time. */
    overdue: { getState: () => !!stored().isOverdue, subscribe: subscribeChatDrafts },

    /** The id that the draft will have as a message. */
    nextMessageId: () => stored().becomes ?? newMessageId(),

    /** To be called when the session's place has become known, or its conversation has begun. */
    updateWhereabouts(): void {
      saveChatDraft(accountId, sessionId, { ...stored(), ...whereabouts() });
      inherit();
    },

    /** Empties the composer after its contents have become the message `id`. */
    moveToMessage(id: string): void {
      const sent = contents();
      const leaving = [...(stored().leaving ?? []), { id, ...toPersistedDraft(sent) }];
      show(NO_CONTENTS);
      field.sent(sent.text);
      write(whole(), { becomes: newDraftId(), leaving });
      // The message is stored now, and not only when it is sent: if the person opens another chat, this
      // composer takes no part in sending any more.
      storeLeaving().catch(() => {});
    },

    storeLeaving,

    /** Puts messages that were not sent back into the composer, in front of what has been typed since. */
    async restore(
      messages: readonly { id: string; typed: ComposerContents }[],
      areOverdue = false,
    ): Promise<void> {
      const { leaving, returned = [] } = stored();
      // If the files of two messages fail at once, the later message is given back twice: with the
      // earlier message, and by itself.
      const back = messages.filter(({ id }) => !returned.includes(id));
      const failed = joinContents(back.map(({ typed }) => typed));
      const moved = {
        leaving: leaving?.filter(({ id }) => !back.some((message) => message.id === id)),
        returned: [...returned, ...back.map(({ id }) => id)],
        ...(areOverdue && { isOverdue: true as const }),
      };
      if (end) {
        returning = joinContents([returning ?? NO_CONTENTS, failed]);
        write(whole(), moved);
        bringBackSoon();
      } else {
        write(mergeFailedSend(failed, readStoredContents(address)), moved);
      }
      await flushChatDraftStorage().catch(() => {});
    },

    /**
     * Shows other contents in the composer, to edit a queued message. The returned function shows the
     * draft again. With `keepsTyped` it puts the composer's contents in front of the draft.
     */
    lend(borrowed: ComposerContents): (keepsTyped?: boolean) => void {
      aside = contents();
      show(borrowed);
      function giveBack(keepsTyped?: boolean): void {
        const spoken = keepsTyped && dictation();
        if (spoken) return void spoken.then(() => giveBack(true));
        if (keepsTyped && aside) aside = mergeFailedSend(contents(), aside);
        // Saves at once, because the chat may close before the field is free.
        save();
        field.whenFree(() => {
          const draft = aside;
          aside = null;
          if (draft) replace(draft);
          save();
        });
      }
      return giveBack;
    },

    start(): void {
      finishMoves();
      inheritFirst();
      end = endAll(
        subscribeChatDrafts(followStored),
        subscribeChatDrafts(inherit),
        uploads.subscribe(save),
      );
      followStored();
      const early = typedEarly;
      typedEarly = '';
      if (early) field.input.setText((text) => (text === early ? text : `${text}\n\n${early}`));
    },
    stop(): void {
      end?.();
      end = undefined;
    },
  };
}
