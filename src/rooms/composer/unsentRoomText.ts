import type { RoomMember } from '@/model/room/room';
import { endAll } from '@/model/screen/whenever';
import { linkedAgentSessionId } from '@/rooms/roomMemberRules';
import { getChatDraft, subscribeChatDrafts } from '@/storage/documents/chatDrafts';
import { subscribeChatOutboundMessages } from '@/storage/documents/chatOutbound';
import { getRoomDraft, subscribeRoomDrafts } from '@/storage/documents/roomDrafts';
import { unsentSessionsIn } from '@/storage/documents/unsentInRoom';
import { typedText, unsentMessages } from '@/sync/outbound/unsentMessages';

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
    const sessions = unsentSessionsIn(accountId, roomId);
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
