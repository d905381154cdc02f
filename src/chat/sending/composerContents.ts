import { type ChatUploadTask, isUnfinished } from '@/chat/uploads/uploadTask';
import { type Attachment, stripAttachmentRefs } from '@/model/message/attachment';
import type { ChatMessage } from '@/model/message/chatMessage';
import type { ChatDraft } from '@/storage/documents/chatDrafts';
import { toPersonalAttachmentReferences } from './chatSendParams';

export interface ComposerContents {
  text: string;
  attachments: readonly ChatUploadTask[];
}

export const NO_CONTENTS: ComposerContents = { text: '', attachments: [] };

export const toPersistedDraftAttachments = (tasks: readonly ChatUploadTask[]) =>
  toPersonalAttachmentReferences(tasks.filter((task) => !isUnfinished(task) && !task.aborted));

export const toPersistedDraft = ({ text, attachments }: ComposerContents): ChatDraft => ({
  text,
  attachments: toPersistedDraftAttachments(attachments),
});

export const toDraftUploadTasks = (attachments: readonly Attachment[]): ChatUploadTask[] =>
  attachments.map((attachment, index) => ({
    ...attachment,
    id: `draft-${index}-${attachment.name}`,
    progress: 1,
  }));

export const contentsOfDraft = (draft: ChatDraft | null): ComposerContents =>
  draft ? { text: draft.text, attachments: toDraftUploadTasks(draft.attachments) } : NO_CONTENTS;

/** What was typed to make this message. */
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

/** The draft without a message that stands at its head, whole. The same object where none does. */
export function withoutMessage(
  draft: ComposerContents,
  message: ComposerContents,
): ComposerContents {
  const text = draft.text.trimStart();
  const rest = text.slice(message.text.length);
  const isHead = text.startsWith(message.text) && (!rest.trim() || rest.startsWith('\n\n'));
  if (!isHead || message.attachments.some(isNotIn(draft))) return draft;
  return { text: rest.trimStart(), attachments: draft.attachments.filter(isNotIn(message)) };
}

/** A message that could not be sent, in front of what has been typed since. Nothing stands twice. */
export function mergeFailedSend(
  failed: ComposerContents,
  current: ComposerContents,
): ComposerContents {
  const isNew = !!failed.text && failed.text.trim() !== current.text.trim();
  const returning = failed.attachments.filter(isNotIn(current)).map((task) => {
    // Tasks from storage are numbered from 0 on both sides.
    const isTaken = current.attachments.some(({ id }) => id === task.id);
    return isTaken ? { ...task, id: `${task.id}-${task.sha256}` } : task;
  });
  return {
    text: [isNew && failed.text, current.text].filter(Boolean).join('\n\n'),
    attachments: [...returning, ...current.attachments],
  };
}
