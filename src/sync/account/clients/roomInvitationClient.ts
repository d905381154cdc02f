import { readMember } from '@/model/read/answers';
import {
  readRoomInvitationExchange,
  readRoomInvitationJoinResult,
} from '@/model/read/readRoomInvitation';
import type { RoomInvitationExchange, RoomInvitationJoinResult } from '@/model/room/roomInvitation';
import { jsonRequest } from '@/service/http/apiRequests';
import { authApi } from '@/service/http/httpClient';

export type RoomInvitationClient = typeof roomInvitationClient;

/** Turns the token of a room's link into membership, in two steps. */
export const roomInvitationClient = {
  async exchange(request: { roomId: string; token: string }): Promise<RoomInvitationExchange> {
    const exchange = await authApi('/room-invites/native/exchange', jsonRequest('POST', request));
    return readMember({ exchange }, 'exchange', readRoomInvitationExchange);
  },

  /** `message` is the application to a room that asks for approval. */
  async join(request: { joinHandle: string; message?: string }): Promise<RoomInvitationJoinResult> {
    const result = await authApi('/room-invites/native/join', jsonRequest('POST', request));
    return readMember({ result }, 'result', readRoomInvitationJoinResult);
  },
};
