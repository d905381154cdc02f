import { readMember } from '@/model/read/answers';
import * as read from '@/model/read/fields';
import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import { api } from '@/service/http/httpClient';
import { scopedRoomApi } from '@/service/scopedRoomApi';

/** The room that this browser is invited to. */
export interface RoomInviteBootstrap {
  id: string;
  name: string;
  description: string;
}

export interface ScopedRoomJoinResult {
  /** "pending_approval"; anything else lets the browser in. */
  outcome: string;
  scopedPath: string;
}

const readInvitedRoom = read.record<RoomInviteBootstrap>({
  id: read.id,
  name: read.textOrEmpty,
  description: read.textOrEmpty,
});

const readJoinResult = read.record<ScopedRoomJoinResult>({
  outcome: read.needed(read.text),
  scopedPath: read.textOrEmpty,
});

const readTicket = read.recordOrEmpty<{ roomName: string }>({ roomName: read.textOrEmpty });

export type RoomAccessClient = typeof roomAccessClient;

/** Invitation and applicant are known by the browser's cookies. */
export const roomAccessClient = {
  async invitation(): Promise<RoomInviteBootstrap> {
    const answer = await api('/room-invites/bootstrap', { credentials: 'include' });
    return readMember(answer, 'room', readInvitedRoom);
  },

  async apply(roomId: string, message: string): Promise<ScopedRoomJoinResult> {
    const request = jsonRequest('POST', { roomId, message });
    const answer = await api('/room-invites/scoped/join', { ...request, credentials: 'include' });
    return readMember({ answer }, 'answer', readJoinResult);
  },

  /** The ticket of a sign-in by QR code names the room to somebody without an invitation. */
  async roomName(roomId: string): Promise<string> {
    const path = apiPath`/${roomId}/qr/create`;
    return readTicket(await scopedRoomApi(roomId, path, { method: 'POST' })).roomName;
  },
};
