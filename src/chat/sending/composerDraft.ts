import type { ChatSession } from '@/chat/session/chatSession';
import type { ChatAddress } from '@/chat/session/chatSessionContext';
import type { ChatUploads } from '@/chat/uploads/chatUploads';
import { isStuck, isUnfinished } from '@/chat/uploads/uploadTask';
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

type Moving = Pick<ChatDraft, 'becomes' | 'leaving' | 'returned'>;

const EMPTY: ChatDraft = { text: '', attachments: [] };

const textOf = (draft: ChatDraft) => toPersistedDraft(contentsOfDraft(draft));

export type ComposerDraft = ReturnType<typeof createComposerDraft>;

/** What stands in the composer, kept in step with the session's stored draft both ways. */
export function createComposerDraft(
  address: ChatAddress,
  uploads: Pick<ChatUploads, 'getState' | 'subscribe' | 'replacePendingAttachments' | 'bringFiles'>,
  newMessageId: () => string,
  session?: Pick<ChatSession, 'getState' | 'place'>,
  /** Settles when the dictation into the field is over; undefined when there is none. */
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
  /** Comes in front of what stands in the field, as soon as no input method is at work there. */
  let returning: ComposerContents | null = null;
  /** The draft proper, while the composer holds a waiting message that is being edited. */
  let aside: ComposerContents | null = null;
  let isShowing = false;
  /** What was typed before the composer had started: its field is there a moment earlier. */
  let typedEarly = '';
  let end: (() => void) | undefined;

  const stored = () => getChatDraft(accountId, sessionId) ?? EMPTY;

  /** Each text tells where it was written, and is still here when the database is not. */
  const written = () => [stored(), ...getChatOutboundMessages(accountId, sessionId)];

  /** A closed chat no longer learns its machine: the texts that were written in it may name it. */
  function place() {
    const own = session?.place();
    return own?.machineId ? own : (written().find((text) => text.place)?.place ?? own);
  }

  const isOver = () => isChatSessionDeleted(sessionId) || !!stored().isOrphan;

  /**
   * What the session can be made from again while it has no conversation. The service's record, which is
   * all that there is right after a forced sign-out, does not tell that this device has made the session.
   */
  function origin(): ChatDraft['origin'] {
    const record = session?.getState().session;
    if (record?.localReady) return undefined;
    return (record && draftOriginOf(record)) ?? written().find((text) => text.origin)?.origin;
  }

  /** By what the draft finds a session again when its own is gone. */
  const whereabouts = (): Pick<ChatDraft, 'place' | 'origin' | 'isOrphan'> =>
    isOver() ? { place: place(), isOrphan: true } : { place: place(), origin: origin() };

  /** Its session is deleted and no other takes the words. They last as long as this composer. */
  const isAlone = () => isChatSessionDeleted(sessionId) && !place();

  /**
   * What moves between the draft and the outbound cache is read from the stored draft each time: the
   * chat may have been closed and opened again, and each of its composers writes there.
   */
  function write(draft: ComposerContents, moved: Moving = {}): void {
    if (isAlone()) return;
    const { becomes = newMessageId(), leaving, returned } = stored();
    const moving = { becomes, leaving, returned, ...moved };
    known = { ...toPersistedDraft(draft), ...moving, ...whereabouts() };
    saveChatDraft(accountId, sessionId, known);
  }

  /** The draft with what is about to return to it. */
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

  /** Neither under an input method nor during a dictation, which another's change would end. */
  function bringBackSoon(): void {
    const spoken = !aside && dictation();
    if (spoken) void spoken.then(bringBackSoon);
    else if (aside) bringBack();
    else field.whenFree(bringBack);
  }

  /** The chat that was here before may give a refused message back after it has closed. */
  function followStored(): void {
    const draft = stored();
    if (deepEqual(textOf(draft), textOf(known)) || (draft === EMPTY && isAlone())) return;
    known = draft;
    const { text, attachments } = readStoredContents(address);
    const own = whole().text;
    const below = own && `\n\n${own}`;
    if (text.endsWith(below) && (below || dictation())) {
      // Something has come in front of it, and the person may be in the middle of a word.
      const added = { text: text.slice(0, text.length - below.length), attachments };
      returning = joinContents([added, returning ?? NO_CONTENTS]);
      bringBackSoon();
      return;
    }
    field.whenFree(() => {
      const uploading = (aside ?? contents()).attachments.filter(isUnfinished);
      replace({ text, attachments: [...attachments, ...uploading] });
    });
  }

  /** The app may have died while texts moved between the draft and the outbound cache. */
  function settleStored(): void {
    const { returned } = stored();
    const advance = ({ id }: { id: string }, type: 'withdrawn' | 'refused') =>
      advanceOutgoingMessage({ accountId, sessionId, id }, { type });
    for (const message of getChatOutboundMessages(accountId, sessionId))
      if (returned?.includes(message.id)) advance(message, 'withdrawn');

    const restart = draftAfterRestart(address, newMessageId());
    if (!restart) return;
    saveChatDraft(accountId, sessionId, { ...restart.draft, ...whereabouts() });
    for (const message of restart.returning) advance(message, 'refused');
    if (restart.draft.leaving.length > 0) settled().catch(() => {});
  }

  /**
   * Takes what was written for the same agent here out of the sessions that it no longer has. Files
   * are of use on their own machine only, so a draft with files waits until this one is known.
   */
  function takeLeftBehind(): ComposerContents | null {
    const own = session?.place();
    if (!own || isOver()) return null;
    const left = getChatDrafts(accountId).flatMap(([id, { text, ...draft }]) => {
      const { roomId, agentIdentityId, machineId } = draft.place ?? {};
      const isOwn = roomId === own.roomId && agentIdentityId === own.agentIdentityId;
      const hasFiles = draft.attachments.length > 0;
      if (!draft.isOrphan || !isOwn || id === sessionId || (hasFiles && !own.machineId)) return [];
      const attachments = machineId === own.machineId ? draft.attachments : [];
      return { id, contents: contentsOfDraft({ text, attachments }) };
    });
    // All drafts lie in one document. The caller puts these texts into its own draft before the
    // document is next written, so they are in either the old or the new draft, whenever the app ends.
    for (const { id } of left) removeChatDraft(accountId, id);
    return left.length > 0 ? joinContents(left.map(({ contents }) => contents)) : null;
  }

  function inherit(): void {
    const left = end && takeLeftBehind();
    if (!left) return;
    returning = joinContents([left, returning ?? NO_CONTENTS]);
    write(whole());
    bringBackSoon();
  }

  /** Nobody has typed here yet, so the text is simply this composer's own: a sentence goes on in it. */
  function inheritFirst(): void {
    const left = takeLeftBehind();
    if (!left) return;
    const draft = toPersistedDraft(joinContents([left, readStoredContents(address)]));
    saveChatDraft(accountId, sessionId, { ...stored(), ...draft, ...whereabouts() });
  }

  /**
   * Settles when all that has left the composer is stored in the outbound cache, and the draft
   * tells so. Fails when it cannot be stored.
   */
  async function settled(): Promise<void> {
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
    settleStored,
    place,
    origin,
    bringFiles: uploads.bringFiles,

    /** The id of the message that it will be. */
    becomes: () => stored().becomes ?? newMessageId(),

    /** The session's place has become known, or its conversation has begun. */
    tellWhereabouts(): void {
      saveChatDraft(accountId, sessionId, { ...stored(), ...whereabouts() });
      inherit();
    },

    /** Empties the composer: its contents have become that message. */
    take(id: string): void {
      const sent = contents();
      const leaving = [...(stored().leaving ?? []), { id, ...toPersistedDraft(sent) }];
      show(NO_CONTENTS);
      field.sent(sent.text);
      write(whole(), { becomes: newMessageId(), leaving });
      // Whoever sends it may be another, as when the person has gone to another chat.
      settled().catch(() => {});
    },

    settled,

    /** Takes back messages that were not sent, in front of what has been typed since. */
    async restore(messages: readonly { id: string; typed: ComposerContents }[]): Promise<void> {
      const { leaving, returned = [] } = stored();
      // Files of two messages may fail at once, and the later message comes back with each.
      const back = messages.filter(({ id }) => !returned.includes(id));
      const failed = joinContents(back.map(({ typed }) => typed));
      const moved = {
        leaving: leaving?.filter(({ id }) => !back.some((message) => message.id === id)),
        returned: [...returned, ...back.map(({ id }) => id)],
      };
      if (end) {
        returning = joinContents([returning ?? NO_CONTENTS, failed]);
        write(whole(), moved);
        bringBackSoon();
      } else {
        write(mergeFailedSend(failed, readStoredContents(address)), moved);
        // A file that has failed is in no stored draft.
        const standing = uploads.getState().uploadTasks;
        uploads.replacePendingAttachments([...standing, ...failed.attachments.filter(isStuck)]);
      }
      await flushChatDraftStorage().catch(() => {});
    },

    /**
     * Lends the composer to something else. The returned function brings the draft back, behind what
     * stands in the composer if that is to stay.
     */
    lend(borrowed: ComposerContents): (keepsTyped?: boolean) => void {
      aside = contents();
      show(borrowed);
      function giveBack(keepsTyped?: boolean): void {
        const spoken = keepsTyped && dictation();
        if (spoken) return void spoken.then(() => giveBack(true));
        if (keepsTyped && aside) aside = mergeFailedSend(contents(), aside);
        // The chat may close before the field is free.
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
      settleStored();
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
