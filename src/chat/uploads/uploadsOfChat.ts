import type { ChatAddress } from '@/chat/session/chatSessionContext';
import { type ChatDraft, getChatDraft, saveChatDraft } from '@/storage/documents/chatDrafts';
import { isChatSessionDeleted } from '@/storage/documents/chatOutbound';
import { type ChatUploadPorts, type ChatUploads, createChatUploads } from './chatUploads';

const NO_DRAFT: ChatDraft = { text: '', attachments: [] };

/** The uploads that go on in closed chats, by account and session. */
const left = new Map<string, ChatUploads>();

/**
 * The uploads of a chat. They go on when the chat is closed. When it is opened again, its composer
 * shows the files, either from here or from the stored draft.
 */
export function uploadsOfChat(
  { accountId, sessionId }: ChatAddress,
  ports: ChatUploadPorts,
  isSignedIn: () => boolean,
) {
  const key = `${accountId} ${sessionId}`;
  const known = left.get(key);
  const uploads = known?.isAtWork()
    ? known
    : createChatUploads(ports, {
        isSignedIn,
        keep(file) {
          const stored = getChatDraft(accountId, sessionId) ?? NO_DRAFT;
          if (isChatSessionDeleted(sessionId) && !stored.isOrphan) return;
          const attachments = [...stored.attachments, file];
          saveChatDraft(accountId, sessionId, { ...stored, attachments });
        },
      });
  return {
    ...uploads,
    /** To be called when the chat is closed. */
    leave(): void {
      if (uploads.isAtWork()) left.set(key, uploads);
      else left.delete(key);
    },
  };
}
