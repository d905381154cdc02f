import type { ChatSession } from '@/chat/session/chatSession';
import type { ChatAddress } from '@/chat/session/chatSessionContext';
import {
  type ChatDraft,
  getChatDraft,
  getChatDrafts,
  removeChatDraft,
} from '@/storage/documents/chatDrafts';
import { getChatOutboundMessages, isChatSessionDeleted } from '@/storage/documents/chatOutbound';
import { draftOriginOf } from '@/sync/account/localSessionDraft';
import { type ComposerContents, contentsOfDraft, joinContents } from './composerContents';

/**
 * Where the texts of a session belong. If the session is deleted because its agent in a room was restarted, the agent's
 * next session takes over the draft. If the record of a new session is lost, the session is made again for its texts.
 */
export function createDraftWhereabouts(
  { accountId, sessionId }: ChatAddress,
  session?: Pick<ChatSession, 'getState' | 'place'>,
) {
  const stored = () => getChatDraft(accountId, sessionId);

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
    return own?.machineId ? own : (draftAndMessages().find((text) => text?.place)?.place ?? own);
  }

  /**
   * What the person chose for a new session (agent, folder, model …). Undefined if the session was made on
   * another device or has a conversation already. A forced sign-out removes these choices from the session's
   * record, so they are also read from the stored texts.
   */
  function origin(): ChatDraft['origin'] {
    const record = session?.getState().session;
    if (record?.localReady) return undefined;
    return (
      (record && draftOriginOf(record)) ?? draftAndMessages().find((text) => text?.origin)?.origin
    );
  }

  const isSessionGone = () => isChatSessionDeleted(sessionId) || !!stored()?.isOrphan;

  return {
    place,
    origin,

    /** Stored with the draft. */
    fields: (): Pick<ChatDraft, 'place' | 'origin' | 'isOrphan'> =>
      isSessionGone()
        ? { place: place(), origin: undefined, isOrphan: true }
        : { place: place(), origin: origin() },

    /**
     * Whether the session is deleted and no session of the same place can take over its text. The text is
     * then not stored, and is gone when its composer closes.
     */
    isWithoutHeir: () => isChatSessionDeleted(sessionId) && !place(),

    /**
     * Takes over the drafts that deleted sessions of the same agent in the same room have left. A file
     * can only be used on the machine that holds it, so a draft with files waits until this session's
     * machine is known. The caller has to store the returned contents without waiting for anything first.
     */
    takeLeftBehind(): ComposerContents | null {
      const own = session?.place();
      if (!own || isSessionGone()) return null;
      const left = getChatDrafts(accountId).flatMap(([id, { text, ...draft }]) => {
        const { roomId, agentIdentityId, machineId } = draft.place ?? {};
        const isOwn = roomId === own.roomId && agentIdentityId === own.agentIdentityId;
        const hasFiles = draft.attachments.length > 0;
        if (!draft.isOrphan || !isOwn || id === sessionId || (hasFiles && !own.machineId))
          return [];
        const attachments = machineId === own.machineId ? draft.attachments : [];
        return { id, contents: contentsOfDraft({ text, attachments }) };
      });
      removeChatDraft(accountId, ...left.map(({ id }) => id));
      return left.length > 0 ? joinContents(left.map(({ contents }) => contents)) : null;
    },
  };
}
