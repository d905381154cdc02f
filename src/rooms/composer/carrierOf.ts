import type { Room, RoomMessage, RoomMessageDraft } from '@/model/room/room';
import { maxRoomSequence } from '@/model/room/roomSequence';
import { findSent } from '@/rooms/conversation/findSent';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import type { RoomCarrier } from './deliverRoomMessage';

/** The conversation above a composer. */
export interface RoomSender {
  getState(): { messages: readonly RoomMessage[]; room?: Room | null };
  subscribe(listener: () => void): () => void;
  sendMessage(message: RoomMessageDraft): Promise<RoomMessage>;
  hasSent(trace: RoomMessageTrace): Promise<boolean>;
}

export const carrierOf = (sender: () => RoomSender, accountId: () => string): RoomCarrier => ({
  newest() {
    const { messages, room } = sender().getState();
    return maxRoomSequence(messages.at(-1)?.sequence ?? '0', room?.lastSequence ?? '0');
  },
  send: (message) => sender().sendMessage(message),
  hasSent: (trace) => sender().hasSent(trace),
  shows: (trace) => findSent(sender().getState().messages, trace, accountId()) !== undefined,
  subscribe: (listener) => sender().subscribe(listener),
});
