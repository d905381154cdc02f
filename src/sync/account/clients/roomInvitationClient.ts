import { readMember } from '@/model/read/answers';
import {
  readRoomInvitationExchange,
  readRoomInvitationJoinResult,
} from '@/model/read/readRoomInvitation';
import type { RoomInvitationExchange, RoomInvitationJoinResult } from '@/model/room/roomInvitation';
import { jsonRequest } from '@/service/http/apiRequests';
import { authApi } from '@/service/http/httpClient';

export type RoomInvitationClient = typeof roomInvitationClient;

/**
 * Joins a room by its invitation link: `exchange` turns the link's token into the handle that `join` needs.
 */
export const roomInvitationClient = {
  async exchange(request: { roomId: string; token: string }): Promise<RoomInvitationExchange> {
    const exchange = await authApi('/room-invites/native/exchange', jsonRequest('POST', request));
    return readMember({ exchange }, 'exchange', readRoomInvitationExchange);
  },

  /** If the room requires approval, `message` is the person's application. */
  async join(request: { joinHandle: string; message?: string }): Promise<RoomInvitationJoinResult> {
    const result = await authApi('/room-invites/native/join', jsonRequest('POST', request));
    return readMember({ result }, 'result', readRoomInvitationJoinResult);
  },
};
