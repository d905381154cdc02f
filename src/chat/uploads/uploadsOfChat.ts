import { toAttachment } from '@/chat/sending/composerContents';
import type { ChatAddress } from '@/chat/session/chatSessionContext';
import { getChatDraft, saveChatDraft } from '@/storage/documents/chatDrafts';
import { isChatSessionDeleted } from '@/storage/documents/chatOutbound';
import { type ChatUploadPorts, type ChatUploads, createChatUploads } from './chatUploads';

/** The uploads of closed chats that are still running, by account and session. */
const runningInClosedChats = new Map<string, ChatUploads>();

/**
 * The uploads of a chat. They continue after the chat is closed. If the chat is opened again before they end,
 * its composer shows the running uploads. Later it shows the files of the stored draft.
 */
export function uploadsOfChat(
  { accountId, sessionId }: ChatAddress,
  ports: ChatUploadPorts,
  isSignedIn: () => boolean,
) {
  const key = `${accountId} ${sessionId}`;
  const known = runningInClosedChats.get(key);
  const uploads = known?.isAtWork()
    ? known
    : createChatUploads(ports, {
        isWanted: () => isSignedIn() && !isChatSessionDeleted(sessionId),
        settle(uploadId, file) {
          const draft = getChatDraft(accountId, sessionId);
          if (!draft) return;
          const attachments = draft.attachments.flatMap((stored) => {
            if (!('uploadId' in stored) || stored.uploadId !== uploadId) return stored;
            return file ? toAttachment(file) : [];
          });
          saveChatDraft(accountId, sessionId, { ...draft, attachments });
        },
      });
  return {
    ...uploads,
    /** To be called when the chat is closed. */
    leave(): void {
      if (uploads.isAtWork()) runningInClosedChats.set(key, uploads);
      else runningInClosedChats.delete(key);
    },
  };
}
