import type { Chat } from '@/chat/chat';
import type { AttachmentPreviewRequest } from '@/chat-page/chatWebViewProps';
import { possibleShownPaths } from '@/model/message/attachment';
import type { ChatMessage } from '@/model/message/chatMessage';
import { until } from '@/model/screen/whenever';
import { ensureImageAttachmentPreview } from '@/sync/previews/attachmentPreviews';
import type { PictureMessage } from '@/sync/previews/imagePreview';
import { loadPicture } from './loadPicture';

/** The message for which a picture is read. Undefined for the person's own uploads, which nobody replaces. */
export function pictureMessage(
  { id, ts, role, attachments }: ChatMessage,
  path: string,
  isUnfinished = false,
): PictureMessage | undefined {
  const isUpload = role === 'user' && attachments?.some((attachment) => attachment.path === path);
  return isUpload ? undefined : { id, ts, isUnfinished };
}

/**
 * Loads a picture for the page, which requests each picture only once. The agent may replace the picture as long as
 * its run lasts, so the picture is then loaded again at the end of the run.
 */
export async function showPicture(
  { session, transcript }: Pick<Chat, 'session' | 'transcript'>,
  { messageId, path, mimeType }: AttachmentPreviewRequest,
  show: (picture: string | null) => void,
): Promise<void> {
  function isUnfinished(): boolean {
    const { messages, runPhase } = transcript.getState();
    const turn = messages.findLastIndex(
      ({ role, queueMessageId }) => role === 'user' && !queueMessageId,
    );
    return runPhase !== 'idle' && messages.findIndex(({ id }) => id === messageId) > turn;
  }

  async function load(): Promise<string | null> {
    const { messages } = transcript.getState();
    const { machineId, workDir } = session.getState();
    const message = messages.find(({ id }) => id === messageId);
    const [writtenPath = path, ...otherPaths] = possibleShownPaths(path, workDir, messages);
    return ensureImageAttachmentPreview(machineId, {
      path: writtenPath,
      otherPaths,
      mimeType: mimeType || 'image/png',
      shownIn: message && pictureMessage(message, path, isUnfinished()),
    });
  }

  const mayChange = isUnfinished();
  show(await loadPicture(session, load));
  if (!mayChange) return;
  await until(transcript, () => !isUnfinished());
  show(await loadPicture(session, load));
}
