import type { RoomMember, RoomMessageDraft } from '@/model/room/room';
import type { RoomAttachmentSource } from '@/rooms/attachments/roomAttachmentSource';
import type { RoomDraft, RoomDraftAttachment } from '@/storage/documents/roomDrafts';
import { containsMentionToken } from './mentions';

export const ROOM_MESSAGE_MAX_LENGTH = 4000;
export const ROOM_MESSAGE_MAX_ATTACHMENTS = 10;

/** A card of the strip. One that comes from a stored draft is ready, and has an empty `uri`. */
export interface RoomPendingAttachment extends RoomAttachmentSource {
  id: string;
  /** The service's id, once the upload has completed. */
  attachmentId: string | null;
  status: 'uploading' | 'ready' | 'failed';
}

export interface RoomMention {
  id: string;
  /** Null for one of a stored draft, until the room's members are known. */
  alias: string | null;
}

/** What stands in a room's composer. */
export interface RoomComposerContents {
  text: string;
  attachments: readonly RoomPendingAttachment[];
  /** In the order in which they were picked. */
  mentions: readonly RoomMention[];
}

export type RoomMessageContents = Omit<RoomMessageDraft, 'clientMessageId'>;

/** The mentions whose token still stands in the text. */
export function standingMentions(
  { text, mentions }: Pick<RoomComposerContents, 'text' | 'mentions'>,
  members: readonly RoomMember[],
): RoomMention[] {
  return mentions.flatMap((mention) => {
    const { id } = mention;
    if (mention.alias === null && members.length === 0) return text ? mention : [];
    const alias = mention.alias ?? members.find((member) => member.id === id)?.displayAlias;
    return alias !== undefined && containsMentionToken(text, alias) ? { id, alias } : [];
  });
}

const uploaded = ({ attachments }: RoomComposerContents): RoomDraftAttachment[] =>
  attachments.flatMap(({ attachmentId, name, mimeType, size }) =>
    attachmentId ? { attachmentId, name, mimeType, size } : [],
  );

export const toDraft = (contents: RoomComposerContents): RoomDraft => ({
  text: contents.text,
  attachments: uploaded(contents),
  mentionMembershipIds: contents.mentions.map(({ id }) => id),
});

export const toMessage = (draft: RoomDraft): RoomMessageContents => ({
  text: draft.text.trim(),
  attachmentIds: draft.attachments.map(({ attachmentId }) => attachmentId),
  mentionMembershipIds: draft.mentionMembershipIds,
});

export const contentsOfDraft = (
  draft: RoomDraft | null,
  createId: () => string,
): RoomComposerContents => ({
  text: draft?.text ?? '',
  attachments: (draft?.attachments ?? []).map((stored) => ({
    ...stored,
    id: createId(),
    uri: '',
    status: 'ready',
  })),
  mentions: (draft?.mentionMembershipIds ?? []).map((id) => ({ id, alias: null })),
});

/** What is left once a message has gone: that which was typed behind it, or a text changed otherwise. */
export function withoutMessage(
  { text, mentions, attachments }: RoomComposerContents,
  sent: RoomMessageContents,
): RoomComposerContents {
  const typed = text.trimStart();
  const rest = typed.startsWith(sent.text) ? typed.slice(sent.text.length).trimStart() : text;
  return {
    text: rest,
    mentions: rest ? mentions : [],
    // One that could not be uploaded stays: whoever saw it go would think that it was sent.
    attachments: attachments.filter(
      ({ attachmentId }) => !attachmentId || !sent.attachmentIds.includes(attachmentId),
    ),
  };
}
