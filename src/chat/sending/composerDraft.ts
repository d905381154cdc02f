import { createStore } from 'zustand/vanilla';
import { resolveComposerInputChange } from '@/chat/composer/composerText';
import type { ChatAddress } from '@/chat/session/chatSessionContext';
import type { ChatUploads } from '@/chat/uploads/chatUploads';
import { isUnfinished } from '@/chat/uploads/uploadTask';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { deepEqual } from '@/model/value/deepEqual';
import {
  flushChatDraftStorage,
  getChatDraft,
  removeChatDraft,
  saveChatDraft,
  subscribeChatDrafts,
} from '@/storage/documents/chatDrafts';
import { getChatOutboundMessages } from '@/storage/documents/chatOutbound';
import { isUnacknowledged } from '@/sync/outbound/outgoingMessage';
import {
  type ComposerContents,
  contentsOfDraft,
  contentsOfMessage,
  mergeFailedSend,
  NO_CONTENTS,
  toPersistedDraft,
  withoutMessage,
} from './composerContents';

/** The stored drafts have caught up with the composers, or cannot. */
const written = () => flushChatDraftStorage().catch(() => {});

export type ComposerDraft = ReturnType<typeof createComposerDraft>;

/** What stands in the composer, kept in step with the session's stored draft both ways. */
export function createComposerDraft(
  { accountId, sessionId }: ChatAddress,
  uploads: Pick<ChatUploads, 'getState' | 'subscribe' | 'replacePendingAttachments'>,
) {
  const readStored = () => contentsOfDraft(getChatDraft(accountId, sessionId));
  const store = createStore(() => ({ text: '' }));
  const contents = (): ComposerContents => ({
    text: store.getState().text,
    attachments: uploads.getState().uploadTasks,
  });

  /** A text field may report the text of a message once more after it has been cleared. */
  let pendingClearedValue: string | null = null;
  /** The stored draft as this composer has last written or read it. */
  let known = toPersistedDraft(NO_CONTENTS);
  /** The stored draft is still the only copy on disk of the message that has left the composer. */
  let isOnlyCopy = false;
  let moving: readonly string[] = [];
  /** The draft proper, while the composer holds a waiting message that is being edited. */
  let aside: ComposerContents | null = null;
  let isShowing = false;
  let end: (() => void) | undefined;

  function write(draft: ComposerContents): void {
    known = toPersistedDraft(draft);
    saveChatDraft(accountId, sessionId, { ...known, moving });
  }

  function save(): void {
    const draft = contents();
    const isEmpty = !draft.text && draft.attachments.length === 0;
    if (end && !isShowing && !aside && !(isOnlyCopy && isEmpty)) write(draft);
  }

  function show({ text, attachments }: ComposerContents): void {
    pendingClearedValue = null;
    isShowing = true;
    store.setState({ text });
    uploads.replacePendingAttachments(attachments);
    isShowing = false;
  }

  function replace(draft: ComposerContents): void {
    if (aside) aside = draft;
    else if (end) show(draft);
  }

  /** The chat that was here before may give a refused message back after it has closed. */
  function followStored(): void {
    const stored = readStored();
    if (deepEqual(toPersistedDraft(stored), known)) return;
    known = toPersistedDraft(stored);
    const uploading = (aside ?? contents()).attachments.filter(isUnfinished);
    replace({ text: stored.text, attachments: [...stored.attachments, ...uploading] });
  }

  /**
   * Draft and outbound cache are two documents, and a text that moves is written to its new place
   * first. Where the app died in between it stands in both, and must not be sent from both.
   */
  function dropUnsentMessages(): void {
    const stored = readStored();
    const wereMoving = new Set(getChatDraft(accountId, sessionId)?.moving);
    const draft = getChatOutboundMessages(accountId, sessionId)
      .filter((message) => wereMoving.has(message.id) && isUnacknowledged(message))
      .map(contentsOfMessage)
      .reduce(withoutMessage, stored);
    if (draft !== stored) saveChatDraft(accountId, sessionId, toPersistedDraft(draft));
  }

  function setText(next: string | ((text: string) => string)): void {
    pendingClearedValue = null;
    store.setState(({ text }) => ({ text: typeof next === 'string' ? next : next(text) }));
    save();
  }

  return {
    ...readable(store),
    contents,
    setText,
    written,
    dropUnsentMessages,

    /** A message is about to be made of it. Settles when the stored draft tells so, or cannot. */
    async leaveAs(messageId: string): Promise<void> {
      moving = [...moving, messageId];
      save();
      await written();
    },

    /** What the text field reports. */
    change(nextValue: string): void {
      if (resolveComposerInputChange({ nextValue, pendingClearedValue }) === 'accept') {
        setText(nextValue);
      }
    },

    /** Whatever the field reports from now on was typed. */
    focused(): void {
      pendingClearedValue = null;
    },

    /** Empties the composer. The stored draft stays until the returned function is called. */
    take(sentText: string): () => Promise<void> {
      const taken = toPersistedDraft(contents());
      isOnlyCopy = true;
      moving = [];
      show(NO_CONTENTS);
      pendingClearedValue = sentText;
      return async () => {
        if (!isOnlyCopy) return;
        isOnlyCopy = false;
        if (end) save();
        else if (deepEqual(toPersistedDraft(readStored()), taken)) {
          removeChatDraft(accountId, sessionId);
        }
        await written();
      };
    },

    /** Takes back a message that could not be sent, without losing what was typed since. */
    restoreFailedSend(messageId: string, failed: ComposerContents): void {
      const merged = mergeFailedSend(failed, end ? (aside ?? contents()) : readStored());
      isOnlyCopy = false;
      moving = [...moving, messageId];
      write(merged);
      replace(merged);
    },

    /** Lends the composer to something else. The returned function brings the draft back. */
    lend(borrowed: ComposerContents): () => void {
      aside = contents();
      show(borrowed);
      return () => {
        const draft = aside;
        aside = null;
        if (draft) replace(draft);
      };
    },

    start(): void {
      dropUnsentMessages();
      end = endAll(subscribeChatDrafts(followStored), uploads.subscribe(save));
      followStored();
    },
    stop(): void {
      end?.();
      end = undefined;
    },
  };
}
