import type { RoomMember } from '@/model/room/room';
import { endAll } from '@/model/screen/whenever';
import { linkedAgentSessionId } from '@/rooms/roomMemberRules';
import { getChatDraft, getChatDrafts, subscribeChatDrafts } from '@/storage/documents/chatDrafts';
import {
  getChatOutboundMessages,
  getChatOutboundSessionIds,
  subscribeChatOutboundMessages,
} from '@/storage/documents/chatOutbound';
import { getRoomDraft, subscribeRoomDrafts } from '@/storage/documents/roomDrafts';
import { typedText, unsentMessages } from '@/sync/outbound/unsentMessages';

/** The sessions with unsent text for the person's own agents in this room. */
function sessionsWithUnsentText(accountId: string, roomId: string): Set<string> {
  const drafts = getChatDrafts(accountId).filter(([, { place }]) => place?.roomId === roomId);
  const waiting = getChatOutboundSessionIds(accountId).filter((sessionId) =>
    getChatOutboundMessages(accountId, sessionId).some(({ place }) => place?.roomId === roomId),
  );
  return new Set([...drafts.map(([sessionId]) => sessionId), ...waiting]);
}

/**
 * All unsent text of a person in a room that they may no longer write in: first the text for the
 * room, then the text for their agents that left with them. Text for agents that are still members
 * is left out, because it shows on the agent's own page.
 */
export const unsentRoomText = (
  accountId: string,
  roomId: string,
  members: readonly RoomMember[],
) => ({
  getState(): string {
    const sessions = sessionsWithUnsentText(accountId, roomId);
    for (const member of members) sessions.delete(linkedAgentSessionId(member, accountId) ?? '');
    const toAgents = [...sessions].flatMap((sessionId) => [
      ...unsentMessages(accountId, sessionId).map(typedText),
      getChatDraft(accountId, sessionId)?.text ?? '',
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
