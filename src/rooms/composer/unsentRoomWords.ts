import { readStoredContents } from '@/chat/sending/storedContents';
import { endAll } from '@/model/screen/whenever';
import { getChatDrafts, subscribeChatDrafts } from '@/storage/documents/chatDrafts';
import {
  getChatOutboundMessages,
  getChatOutboundSessionIds,
  subscribeChatOutboundMessages,
} from '@/storage/documents/chatOutbound';
import { getRoomDraft, subscribeRoomDrafts } from '@/storage/documents/roomDrafts';
import { typedText, unsentMessages } from '@/sync/outbound/unsentMessages';

/** The sessions in which the person has written to an agent of theirs in this room. */
function sessionsBeside(accountId: string, roomId: string): Set<string> {
  const drafts = getChatDrafts(accountId).filter(([, { place }]) => place?.roomId === roomId);
  const waiting = getChatOutboundSessionIds(accountId).filter((sessionId) =>
    getChatOutboundMessages(accountId, sessionId).some(({ place }) => place?.roomId === roomId),
  );
  return new Set([...drafts.map(([sessionId]) => sessionId), ...waiting]);
}

/** What this device alone has of a person's writing in a room: to everybody, then to their agents. */
export const unsentRoomWords = (accountId: string, roomId: string) => ({
  getState(): string {
    const toAgents = [...sessionsBeside(accountId, roomId)].flatMap((sessionId) => [
      ...unsentMessages(accountId, sessionId).map(typedText),
      readStoredContents({ accountId, sessionId }).text,
    ]);
    const toAll = getRoomDraft(accountId, roomId)?.text ?? '';
    return [toAll, ...toAgents].filter((text) => text.trim()).join('\n\n');
  },
  subscribe: (listener: () => void) =>
    endAll(
      subscribeRoomDrafts(listener),
      subscribeChatDrafts(listener),
      subscribeChatOutboundMessages(listener),
    ),
});
