import type { StoreApi } from 'zustand/vanilla';
import type { RoomMessageDraft } from '@/model/room/room';
import { endAll } from '@/model/screen/whenever';
import { deepEqual } from '@/model/value/deepEqual';
import type { RoomDraft } from '@/storage/documents/roomDrafts';
import {
  contentsOfDraft,
  type RoomComposerContents,
  type RoomMessageContents,
  toDraft,
  toMessage,
  withoutMessage,
} from './roomComposerContents';
import type { RoomDraftStore } from './roomDraftStore';

type Contents = Pick<StoreApi<RoomComposerContents>, 'getState'> & {
  setState(contents: RoomComposerContents): void;
  subscribe(listener: () => void): () => void;
};

/**
 * Keeps a composer and its stored draft in step both ways, and with them the id of a message whose
 * send has not been answered. That id lasts while text, files and mentions are unchanged, so that a
 * second try, also after a restart, is known to the service as a repeat.
 */
export function createRoomComposerDraft(
  composer: Contents,
  drafts: RoomDraftStore | undefined,
  createId: () => string,
) {
  let unanswered: { clientMessageId: string; message: RoomMessageContents } | null = null;
  /** The stored draft as this composer has last written or read it. */
  let known: RoomDraft | null = null;
  let isCopying = false;
  let isFollowing = false;

  function copying(copy: () => void): void {
    if (isCopying) return;
    isCopying = true;
    try {
      copy();
      known = drafts?.get() ?? null;
    } finally {
      isCopying = false;
    }
  }

  const save = () =>
    copying(() => {
      const draft = toDraft(composer.getState());
      if (!deepEqual(unanswered?.message, toMessage(draft))) unanswered = null;
      drafts?.save({ ...draft, clientMessageId: unanswered?.clientMessageId });
    });

  /** A composer that was here before may hear only now that its message has arrived. */
  const restore = () =>
    copying(() => {
      const stored = drafts?.get() ?? null;
      if (deepEqual(stored, known)) return;
      const clientMessageId = stored?.clientMessageId;
      unanswered = clientMessageId ? { clientMessageId, message: toMessage(stored) } : null;
      const contents = contentsOfDraft(stored, createId);
      const unstored = composer.getState().attachments.filter(({ status }) => status !== 'ready');
      composer.setState({ ...contents, attachments: [...contents.attachments, ...unstored] });
    });

  return {
    /** Gives its end. */
    follow(): () => void {
      const end = endAll(composer.subscribe(save), drafts?.subscribe(restore) ?? (() => {}));
      isFollowing = true;
      restore();
      return () => {
        isFollowing = false;
        end();
      };
    },

    /** What stands in the composer, as a message that is about to leave. */
    outgoing(): RoomMessageDraft {
      const message = toMessage(toDraft(composer.getState()));
      const clientMessageId = unanswered?.clientMessageId ?? createId();
      unanswered = { clientMessageId, message };
      save();
      return { clientMessageId, ...message };
    },

    /** Takes it out of the composer or, when that has closed, out of the stored draft. */
    delivered(sent: RoomMessageContents): void {
      if (isFollowing) {
        composer.setState(withoutMessage(composer.getState(), sent));
        return;
      }
      const stored = drafts?.get();
      if (!stored) return;
      const left = toDraft(withoutMessage(contentsOfDraft(stored, createId), sent));
      if (!deepEqual(toMessage(left), toMessage(stored))) drafts?.save(left);
    },
  };
}
