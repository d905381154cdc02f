import { isRefusal } from '@/model/failure/apiErrorStatus';
import { type ReadList, readList, readMember } from '@/model/read/answers';
import { orNull, text, time } from '@/model/read/fields';
import {
  readBindingChange,
  readBrowserSession,
  readJoinApplication,
  readJoinRequest,
  readPageEnds,
  readRecordDeletion,
  readRoom,
  readRoomListItem,
  readRoomMember,
  readRoomMessage,
  readSessionBinding,
} from '@/model/read/readRoom';
import {
  readBrowserAuthorization,
  readInviteLink,
  readNotificationPreferences,
  readRoomPatch,
} from '@/model/read/readRoomSettings';
import { newRoom } from '@/model/room/newRoom';
import type {
  Room,
  RoomActivationMode,
  RoomAttachmentDownload,
  RoomAttachmentUploadRequest,
  RoomAttachmentUploadTicket,
  RoomBrowserAuthorization,
  RoomBrowserSession,
  RoomInvitation,
  RoomJoinApplication,
  RoomJoinPolicy,
  RoomJoinRequest,
  RoomListItem,
  RoomMember,
  RoomMessage,
  RoomMessageDraft,
  RoomMessagePage,
  RoomNotificationPreferences,
  RoomOwnBinding,
  RoomPatch,
  RoomRecordDeletion,
  RoomSequence,
  RoomSessionBinding,
} from '@/model/room/room';
import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import { authApi } from '@/service/http/httpClient';
import { makeChange } from '@/service/makeChange';
import { updateProfile } from '@/service/sign-in/profile';
import { agentAccountClient } from '@/sync/account/clients/agentAccountClient';

export interface RoomChanges {
  name?: string;
  joinPolicy?: RoomJoinPolicy;
  /** 0 to 5. */
  maxAgentsPerMember?: number;
}

export interface RoomMessageQuery {
  /** Returns the oldest messages after this sequence. */
  after?: RoomSequence;
  /** Returns the newest messages before this sequence. */
  before?: RoomSequence;
  limit?: number;
}

const POST = { method: 'POST' };
const DELETE = { method: 'DELETE' };

/** Rooms at the service. The errors are those of `authApi`. */
export const roomAccountClient = {
  /** The room in which the session's agent takes part, or null. */
  async getSessionBinding(sessionId: string): Promise<RoomSessionBinding | null> {
    const path = apiPath`/rooms/session/${sessionId}/binding`;
    return readMember(await authApi(path), 'binding', orNull(readSessionBinding));
  },

  async listRooms(): Promise<ReadList<RoomListItem>> {
    return readList(await authApi('/rooms'), 'rooms', readRoomListItem);
  },

  async listMyJoinRequests(): Promise<ReadList<RoomJoinRequest>> {
    const path = '/rooms/join-requests/mine';
    return readList(await authApi(path), 'joinRequests', readJoinRequest);
  },

  /** Returns the time of the pin, or null. */
  async updatePreference(roomId: string, pinned: boolean): Promise<string | null> {
    const path = apiPath`/rooms/${roomId}/preferences`;
    const request = jsonRequest('PATCH', { pinned });
    return readMember(await authApi(path, request), 'pinnedAt', pinned ? time : orNull(time));
  },

  async updateNotificationPreferences(
    roomId: string,
    preferences: Partial<RoomNotificationPreferences>,
  ): Promise<RoomNotificationPreferences> {
    const path = apiPath`/rooms/${roomId}/preferences`;
    return readNotificationPreferences(await authApi(path, jsonRequest('PATCH', preferences)));
  },

  updateCurrentUserName: updateProfile,

  /** Fails with 409 "profile_name_required" while the person has no nickname. */
  async createRoom(name: string): Promise<RoomListItem> {
    const answer = await authApi('/rooms', jsonRequest('POST', newRoom(name)));
    return readMember(answer, 'room', readRoomListItem);
  },

  async getRoom(roomId: string): Promise<{ room: Room; membershipId: string | null }> {
    const answer = await authApi(apiPath`/rooms/${roomId}`);
    return {
      room: readMember(answer, 'room', readRoom),
      membershipId: readMember(answer, 'membershipId', orNull(text)),
    };
  },

  async listMembers(roomId: string): Promise<ReadList<RoomMember>> {
    const path = apiPath`/rooms/${roomId}/members`;
    return readList(await authApi(path), 'memberships', readRoomMember);
  },

  /** Returns the fields of the room that have changed. */
  async updateRoom(roomId: string, changes: RoomChanges): Promise<RoomPatch> {
    const request = jsonRequest('PATCH', changes);
    return readMember(await authApi(apiPath`/rooms/${roomId}`, request), 'room', readRoomPatch);
  },

  /** Dissolves the room for everybody. */
  async deleteRoom(roomId: string): Promise<void> {
    await authApi(apiPath`/rooms/${roomId}`, DELETE);
  },

  /**
   * Removes the room from the user's list, and the messages so far from the user's history. A member stays a
   * member.
   */
  async deleteRoomRecord(roomId: string): Promise<RoomRecordDeletion> {
    return readRecordDeletion(await authApi(apiPath`/rooms/${roomId}/record`, DELETE));
  },

  async leaveRoom(roomId: string): Promise<void> {
    await authApi(apiPath`/rooms/${roomId}/leave`, POST);
  },

  async removeMember(roomId: string, membershipId: string): Promise<void> {
    await authApi(apiPath`/rooms/${roomId}/members/${membershipId}`, DELETE);
  },

  async listPendingJoinRequests(roomId: string): Promise<ReadList<RoomJoinApplication>> {
    const path = apiPath`/rooms/${roomId}/join-requests?status=pending`;
    return readList(await authApi(path), 'joinRequests', readJoinApplication);
  },

  async reviewJoinRequest(
    roomId: string,
    requestId: string,
    decision: 'approve' | 'reject',
  ): Promise<void> {
    const path = apiPath`/rooms/${roomId}/join-requests/${requestId}/review`;
    await authApi(path, jsonRequest('POST', { decision }));
  },

  async cancelJoinRequest(roomId: string, requestId: string): Promise<void> {
    await authApi(apiPath`/rooms/${roomId}/join-requests/${requestId}/cancel`, POST);
  },

  async getInviteLink(roomId: string): Promise<RoomInvitation> {
    const path = apiPath`/rooms/${roomId}/invite-link`;
    return readMember(await authApi(path), 'invite', readInviteLink);
  },

  async resetInviteLink(roomId: string): Promise<RoomInvitation> {
    const path = apiPath`/rooms/${roomId}/invite-link/reset`;
    return readMember(await authApi(path, POST), 'invite', readInviteLink);
  },

  /** The browsers that may open one of the account's rooms. */
  async listBrowserAuthorizations(): Promise<ReadList<RoomBrowserAuthorization>> {
    const path = '/room-browser/authorizations';
    return readList(await authApi(path), 'sessions', readBrowserAuthorization);
  },

  async listBrowserSessions(roomId: string): Promise<RoomBrowserSession[]> {
    const path = apiPath`/rooms/${roomId}/browser-sessions`;
    return readList(await authApi(path), 'sessions', readBrowserSession);
  },

  /** Returns the browser session's new status. */
  async revokeBrowserSession(roomId: string, browserSessionId: string): Promise<string> {
    const path = apiPath`/rooms/${roomId}/browser-sessions/${browserSessionId}`;
    return (await authApi<{ status: string }>(path, DELETE)).status;
  },

  async listMessages(
    roomId: string,
    { after, before, limit }: RoomMessageQuery = {},
  ): Promise<RoomMessagePage> {
    const query = Object.entries({ after, before, limit })
      .flatMap(([name, value]) => (value == null ? [] : `${name}=${encodeURIComponent(value)}`))
      .join('&');
    const answer = await authApi(apiPath`/rooms/${roomId}/messages` + (query && `?${query}`));
    return { ...readPageEnds(answer), messages: readList(answer, 'messages', readRoomMessage) };
  },

  async sendMessage(roomId: string, message: RoomMessageDraft): Promise<RoomMessage> {
    const path = apiPath`/rooms/${roomId}/messages`;
    return readMember(
      await authApi(path, jsonRequest('POST', message)),
      'message',
      readRoomMessage,
    );
  },

  async updateReadState(roomId: string, lastReadSequence: RoomSequence): Promise<void> {
    await authApi(apiPath`/rooms/${roomId}/read-state`, jsonRequest('POST', { lastReadSequence }));
  },

  /** Returns the fields of the agent's binding that changed. */
  async updateAgentMode(
    roomId: string,
    membershipId: string,
    { activationMode }: { activationMode: RoomActivationMode },
  ): Promise<Partial<RoomOwnBinding> & Pick<RoomOwnBinding, 'activationMode'>> {
    const path = apiPath`/rooms/${roomId}/members/${membershipId}/agent-mode`;
    const change = await makeChange(
      async () => readBindingChange(await authApi(path, jsonRequest('PATCH', { activationMode }))),
      async () => {
        const members = await roomAccountClient.listMembers(roomId);
        const member = members.find(({ id }) => id === membershipId);
        return member?.ownBinding?.activationMode === activationMode;
      },
    );
    return { activationMode, ...change };
  },

  async recoverAgent(agentId: string): Promise<void> {
    await agentAccountClient.recoverAgent(agentId);
  },

  initializeAttachment(
    roomId: string,
    request: RoomAttachmentUploadRequest,
  ): Promise<RoomAttachmentUploadTicket> {
    return authApi(apiPath`/rooms/${roomId}/attachments/init`, jsonRequest('POST', request));
  },

  /** The status is "ready" when the upload was accepted. */
  completeAttachment(
    roomId: string,
    attachmentId: string,
  ): Promise<{ attachment: { attachmentId: string; status: string } }> {
    return authApi(apiPath`/rooms/${roomId}/attachments/${attachmentId}/complete`, POST);
  },

  getAttachmentDownload(roomId: string, attachmentId: string): Promise<RoomAttachmentDownload> {
    return authApi(apiPath`/rooms/${roomId}/attachments/${attachmentId}/download`);
  },
};

/** Whether the person has no access to the room any more. */
export const isRoomAccountForbidden = (error: unknown): boolean => isRefusal(error, 'FORBIDDEN');

export const isRoomAccountNotFound = (error: unknown): boolean => isRefusal(error, 'NOT_FOUND');
