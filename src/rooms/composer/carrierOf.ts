import type { Room, RoomMessage, RoomMessageDraft } from '@/model/room/room';
import { maxRoomSequence } from '@/model/room/roomSequence';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import type { RoomCarrier } from './deliverRoomMessage';

/** The conversation above a composer. */
export interface RoomSender {
  getState(): { messages: readonly RoomMessage[]; room?: Room | null };
  sendMessage(message: RoomMessageDraft): Promise<unknown>;
  hasSent(trace: RoomMessageTrace): Promise<boolean>;
}

export const carrierOf = (sender: () => RoomSender): RoomCarrier => ({
  newest() {
    const { messages, room } = sender().getState();
    return maxRoomSequence(messages.at(-1)?.sequence ?? '0', room?.lastSequence ?? '0');
  },
  send: (message) => sender().sendMessage(message),
  hasSent: (trace) => sender().hasSent(trace),
});
