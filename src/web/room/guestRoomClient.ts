/*
 * Binds the room service's requests to one room id and turns its raw answers into typed values.
 * Reads go through `call` and changes through `change`, and the data a caller gets back has passed
 * a reader first. `bootstrap` supplies the opening state, then `newer` and `older` page from a
 * known sequence number in either direction. The sign-out asks for the bootstrap again to find out
 * whether the access has really ended.
 */
import { isRefusal } from '@/model/failure/apiErrorStatus';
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
import { apiPath } from '@/service/http/apiRequests';
import { changeRoomAsGuest, scopedRoomApi } from '@/service/scopedRoomApi';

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

/**
 * Leaves out `members`, which `bootstrap` reads as a list of its own. The log-out flag falls back
 * to false, so the menu offers no sign-out unless the service has announced one.
 */
const readAccess = read.record<Omit<GuestRoomAccess, 'members'>>({
  room: read.needed(readRoom),
  currentUser: read.needed(
    read.record<GuestRoomAccess['currentUser']>({ id: read.id, name: read.textOrEmpty }),
  ),
  membershipId: read.orNull(read.text),
  expiresAt: read.textOrEmpty,
  browserLogoutAvailable: read.orElse(read.flag, false),
});

/**
 * Falls back to true: without the flag a screen can still ask for older messages, while false
 * would hide the history before the newest page.
 */
const readHasOlder = read.recordOrEmpty<Pick<ScopedRoomBootstrap, 'hasOlder'>>({
  hasOlder: read.orElse(read.flag, true),
});

const readInvitation = read.record<{ url: string; joinPolicy?: RoomJoinPolicy }>({
  url: read.textOrEmpty,
  joinPolicy: readJoinPolicy,
});

/** For the failure of a request: true if the browser has no access any more. */
function isSignedOut(error: unknown): true {
  if (isRefusal(error, 'AUTH_REQUIRED')) return true;
  // Other failures go on to the caller, so that a lost connection doesn't count as a sign-out.
  throw error;
}

export type GuestRoomClient = ReturnType<typeof createGuestRoomClient>;

/** The service's calls for one room, for a browser whose cookies give access to that room only. */
export function createGuestRoomClient(roomId: string) {
  const call = scopedRoomApi(roomId);
  const change = changeRoomAsGuest(roomId);
  // With `after=12`, this asks for `/room-browser/messages?after=12&limit=` followed by the page
  // size.
  const page = (query: string) =>
    call(`/room-browser/messages?${query}&limit=${GUEST_ROOM_PAGE_SIZE}`);

  return {
    async bootstrap(): Promise<ScopedRoomBootstrap> {
      const answer = await call('/room-browser/bootstrap');
      const access = readAccess(answer);
      // An answer without readable access data fails as a whole, before the two lists are read.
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
      // Taken from the answer, not worked out by comparing the page's length with the limit.
      const { hasMore } = readPageEnds(answer);
      return { messages: readList(answer, 'messages', readRoomMessage), hasMore };
    },

    send: (message: RoomMessageDraft): Promise<RoomMessage> =>
      change(async (send) => {
        // The empty object is the place for path parameters, of which this path has none.
        const answer = await send('POST /room-browser/messages', {}, message);
        return readMember(answer, 'message', readRoomMessage);
      }, 'repeatable'),

    async reportRead(lastReadSequence: RoomSequence): Promise<void> {
      await change(
        (send) => send('POST /room-browser/read-state', {}, { lastReadSequence }),
        'repeatable',
      );
    },

    /** The address is valid for a short time only. */
    async attachmentAddress(attachmentId: string): Promise<string> {
      const answer = await call(apiPath`/room-browser/attachments/${attachmentId}/download`);
      return readMember(answer, 'downloadUrl', read.nonEmptyText);
    },

    // The signal lets the caller drop a running request, as the menu does when it loads again or
    // closes.
    async invitation(signal?: AbortSignal) {
      return readMember(
        await call('/room-browser/invite-link', { signal }),
        'invite',
        readInvitation,
      );
    },

    /** Ends this browser's access. */
    async logOut(): Promise<void> {
      // A refusal with `AUTH_REQUIRED` counts as success here, because the access is already gone.
      await change((send) => send('POST /room-browser/logout', {}).catch(isSignedOut), {
        // Finds out whether the sign-out took effect. If the bootstrap succeeds, the access still
        // exists and the result is false; if it is refused with `AUTH_REQUIRED`, the result is
        // true. Another failure rejects and settles nothing.
        isMade: () => call('/room-browser/bootstrap').then(() => false, isSignedOut),
      });
    },
  };
}
