import { type ChatUploadTask, isUnfinished } from '@/chat/uploads/uploadTask';
import { type Attachment, stripAttachmentRefs } from '@/model/message/attachment';
import type { ChatMessage } from '@/model/message/chatMessage';
import type { ComposedDraft } from '@/storage/documents/chatDrafts';
import { areAllUploaded, toPersonalAttachmentReferences } from './chatSendParams';

export interface ComposerContents {
  text: string;
  attachments: readonly ChatUploadTask[];
}

export const NO_CONTENTS: ComposerContents = { text: '', attachments: [] };

export const toPersistedDraftAttachments = (tasks: readonly ChatUploadTask[]) =>
  toPersonalAttachmentReferences(tasks.filter((task) => !isUnfinished(task) && !task.aborted));

export const toPersistedDraft = ({ text, attachments }: ComposerContents): ComposedDraft => ({
  text,
  attachments: toPersistedDraftAttachments(attachments),
});

export const toDraftUploadTasks = (attachments: readonly Attachment[]): ChatUploadTask[] =>
  attachments.map((attachment, index) => ({
    ...attachment,
    id: `draft-${index}-${attachment.name}`,
    // If only the path of a file is known, the file can't be sent again: the person has to replace it.
    ...(areAllUploaded([attachment]) ? { progress: 1 } : { progress: 0, aborted: true }),
  }));

export const contentsOfDraft = (draft: ComposedDraft | null): ComposerContents =>
  draft ? { text: draft.text, attachments: toDraftUploadTasks(draft.attachments) } : NO_CONTENTS;

/** The composer's contents from which this message was made. */
export const contentsOfMessage = ({
  content,
  attachments = [],
}: Pick<ChatMessage, 'content' | 'attachments'>): ComposerContents => ({
  text: stripAttachmentRefs(content, attachments),
  attachments: toDraftUploadTasks(attachments),
});

const isNotIn =
  ({ attachments }: ComposerContents) =>
  ({ path, sha256 }: Attachment) =>
    !attachments.some((other) => other.path === path && other.sha256 === sha256);

/** Joins several contents. Their texts are placed one below the other. */
export function joinContents(parts: readonly ComposerContents[]): ComposerContents {
  const attachments: ChatUploadTask[] = [];
  for (const task of parts.flatMap((part) => part.attachments)) {
    // The ids of stored tasks start anew in each draft, so two tasks may have the same id.
    const isTaken = attachments.some(({ id }) => id === task.id);
    attachments.push(isTaken ? { ...task, id: `${task.id}-${attachments.length}` } : task);
  }
  const texts = parts.map(({ text }) => text).filter(Boolean);
  return { text: texts.join('\n\n'), attachments };
}

/**
 * Puts contents that could not be sent in front of what has been typed since. A text or a file that is
 * in both is kept once.
 */
export function mergeFailedSend(
  failed: ComposerContents,
  current: ComposerContents,
): ComposerContents {
  const isNew = failed.text.trim() !== current.text.trim();
  const returning = failed.attachments.filter(isNotIn(current));
  return joinContents([{ text: isNew ? failed.text : '', attachments: returning }, current]);
}
