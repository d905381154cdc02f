import type { Room, RoomMessage, RoomMessageDraft } from '@/model/room/room';
import { maxRoomSequence } from '@/model/room/roomSequence';
import { findSent } from '@/rooms/conversation/findSent';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import type { RoomSendPorts } from './deliverRoomMessage';

/** What a composer needs from its conversation. */
export interface ComposerConversation {
  getState(): { messages: readonly RoomMessage[]; room?: Room | null };
  subscribe(listener: () => void): () => void;
  sendMessage(message: RoomMessageDraft): Promise<RoomMessage>;
  hasSent(trace: RoomMessageTrace): Promise<boolean>;
}

export const roomSendPorts = (
  sender: () => ComposerConversation,
  accountId: () => string,
): RoomSendPorts => ({
  newest() {
    const { messages, room } = sender().getState();
    return maxRoomSequence(messages.at(-1)?.sequence ?? '0', room?.lastSequence ?? '0');
  },
  send: (message) => sender().sendMessage(message),
  hasSent: (trace) => sender().hasSent(trace),
  shows: (trace) => findSent(sender().getState().messages, trace, accountId()) !== undefined,
  subscribe: (listener) => sender().subscribe(listener),
});
