import { type ReadList, readList, readMember, UnreadableAnswer } from '@/model/read/answers';
import * as read from '@/model/read/fields';
import {
  readJoinPolicy,
  readPageEnds,
  readRoom,
  readRoomMember,
  readRoomMessage,
} from '@/model/read/readRoom';
import type {
  Room,
  RoomJoinPolicy,
  RoomMember,
  RoomMessage,
  RoomMessageDraft,
  RoomSequence,
} from '@/model/room/room';
import { GUEST_ROOM_PAGE_SIZE } from '@/rooms/conversation/surfaceRules';
import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import type { ApiRequest } from '@/service/http/httpClient';
import { promptGuestRoomApi } from '@/service/scopedRoomApi';

/** What the service tells a guest's browser about its room. */
export interface GuestRoomAccess {
  room: Room;
  /** The guest. */
  currentUser: { id: string; name: string };
  membershipId: string | null;
  members: ReadList<RoomMember>;
  /** When this browser's access ends. */
  expiresAt: string;
  browserLogoutAvailable: boolean;
}

export interface ScopedRoomBootstrap extends GuestRoomAccess {
  /** The newest page. */
  messages: ReadList<RoomMessage>;
  hasOlder: boolean;
}

const readAccess = read.record<Omit<GuestRoomAccess, 'members'>>({
  room: read.needed(readRoom),
  currentUser: read.needed(
    read.record<GuestRoomAccess['currentUser']>({ id: read.id, name: read.textOrEmpty }),
  ),
  membershipId: read.orNull(read.text),
  expiresAt: read.textOrEmpty,
  browserLogoutAvailable: read.orElse(read.flag, false),
});

const readHasOlder = read.recordOrEmpty<Pick<ScopedRoomBootstrap, 'hasOlder'>>({
  hasOlder: read.orElse(read.flag, true),
});

const readInvitation = read.record<{ url: string; joinPolicy?: RoomJoinPolicy }>({
  url: read.textOrEmpty,
  joinPolicy: readJoinPolicy,
});

export type GuestRoomClient = ReturnType<typeof createGuestRoomClient>;

/** The service's calls for one room, for a browser whose cookies give access to that room only. */
export function createGuestRoomClient(roomId: string) {
  const call = (path: string, request?: ApiRequest) => promptGuestRoomApi(roomId, path, request);
  const page = (query: string) => call(`/messages?${query}&limit=${GUEST_ROOM_PAGE_SIZE}`);

  return {
    async bootstrap(): Promise<ScopedRoomBootstrap> {
      const answer = await call('/bootstrap');
      const access = readAccess(answer);
      if (!access) throw new UnreadableAnswer('room', false);
      return {
        ...access,
        ...readHasOlder(answer),
        members: readList(answer, 'members', readRoomMember),
        messages: readList(answer, 'messages', readRoomMessage),
      };
    },

    async newer(after: RoomSequence): Promise<ReadList<RoomMessage>> {
      return readList(await page(`after=${after}`), 'messages', readRoomMessage);
    },

    async older(before: RoomSequence): Promise<{ messages: RoomMessage[]; hasMore: boolean }> {
      const answer = await page(`before=${before}`);
      const { hasMore } = readPageEnds(answer);
      return { messages: readList(answer, 'messages', readRoomMessage), hasMore };
    },

    async send(message: RoomMessageDraft): Promise<RoomMessage> {
      const answer = await call('/messages', jsonRequest('POST', message));
      return readMember(answer, 'message', readRoomMessage);
    },

    async reportRead(lastReadSequence: RoomSequence): Promise<void> {
      await call('/read-state', jsonRequest('POST', { lastReadSequence }));
    },

    /** The address is valid for a short time only. */
    async attachmentAddress(attachmentId: string): Promise<string> {
      const answer = await call(apiPath`/attachments/${attachmentId}/download`);
      return readMember(answer, 'downloadUrl', read.nonEmptyText);
    },

    async invitation(signal?: AbortSignal) {
      return readMember(await call('/invite-link', { signal }), 'invite', readInvitation);
    },

    /** Ends this browser's access. */
    async logOut(): Promise<void> {
      await call('/logout', { method: 'POST' });
    },
  };
}
