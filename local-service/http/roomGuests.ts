/*
 * Lets a browser without an account session into a room by invitation and confirmed phone number.
 * Three kinds of cookies carry the progress: the opened invitation, the visitor whose phone number
 * is confirmed, and the access to one room. Opening the invitation sets the first, verify sets the
 * second and grantAccess the third, which guestOf then reads for bootstrap and logout. A visitor
 * who has yet to apply can send the application later without a new code.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { AuthUser } from '@/model/account/authUser';
import { HttpError } from '../errors';
import { ACCESS_SECONDS } from '../state/roomGuests';
import { entryStateOf } from '../state/roomInvitations';
import type { ServiceState } from '../state/state';
import type { StoredRoom } from '../state/storedRoom';
import { requireCode } from './auth';
import { accessCookie, readCookie, setCookie } from './cookies';
import { guestOf } from './roomCallers';
import type { ById } from './rooms';

/**
 * The room's id is compared with the invitation's where one is needed. The message is the note of
 * an application.
 */
interface Verification {
  phone: string;
  code: string;
  roomId?: string;
  message?: string;
}

// The names of two cookies: for the invitation that was opened, and for a person with a confirmed phone
// number.
const INVITATION = 'vantorel_room_invitation';
/**
 * Its value comes from guests.addVisitor, and the join route turns it back into a user id.
 */
const VISITOR = 'vantorel_room_visitor';
/**
 * Messages in the first answer. hasOlder tells the page whether there are more.
 */
const OPENING_SIZE = 50;

const pagePath = (roomId: string) => `/spaces/${encodeURIComponent(roomId)}`;

/** How a browser without an account gets into one room, and what it can do there. */
export function roomGuestRoutes(app: FastifyInstance, state: ServiceState): void {
  const { accounts, rooms, roomInvitations, guests } = state;

  /**
   * Opens the page for guests from an invitation. The token is stored in a cookie, which the page's script
   * can't read.
   */
  app.get<ById & { Querystring: { invite?: string } }>(
    '/spaces/:id',
    ({ params: { id }, query: { invite } }, reply) => {
      // Room and token are stored as a pair, since later requests need both. An address without a
      // token leaves an earlier cookie as it is.
      if (invite) setCookie(reply, INVITATION, JSON.stringify([id, invite]), ACCESS_SECONDS);
      // The target has no query, so the token disappears from the address that the browser shows.
      return reply.redirect(state.webApp.page + pagePath(id));
    },
  );

  function invitationOf({ headers }: FastifyRequest): [roomId: string, token: string] {
    const cookie = readCookie(headers, INVITATION);
    if (!cookie) throw new HttpError(404, 'invite_required');
    const [roomId, token] = JSON.parse(cookie);
    // Compared with the room's present invitation on each request, so a link stops working as soon
    // as the room gets a new one.
    if (rooms.get(roomId).invite.id !== token) throw new HttpError(410, 'invite_invalid');
    return [roomId, token];
  }

  app.get('/room-invites/bootstrap', (request) => {
    const { id, name, description } = rooms.get(invitationOf(request)[0]);
    return { room: { id, name, description } };
  });

  function grantAccess(
    request: FastifyRequest,
    reply: FastifyReply,
    room: StoredRoom,
    userId: string,
  ) {
    // The first name in the text wins. Chrome's user agent also contains "Safari", but further
    // back, so the label is "Chrome".
    const label = /Chrome|Firefox|Safari/.exec(request.headers['user-agent'] ?? '')?.[0];
    const secret = guests.grantAccess(room, userId, label ?? 'Browser');
    // The secret goes into the cookie and not into the answer, which the page's script can read.
    setCookie(reply, accessCookie(room.id), secret, ACCESS_SECONDS);
    return { outcome: 'joined', scopedPath: pagePath(room.id) };
  }

  /** Without an invitation, only members get access. Others have to apply. */
  function outcomeFor(room: StoredRoom, user: AuthUser, token?: string, note?: string): string {
    // An existing state comes before the room's policy, so members still get in after the room was
    // closed to new people.
    const entryState = entryStateOf(room, user.id);
    if (entryState) return entryState;
    if (room.joinPolicy === 'closed') return 'join_closed';
    // With a token, an open room goes on to join at once. A room with approval also needs a note;
    // without it, the page has to ask for one.
    if (!token || (room.joinPolicy === 'approval' && !note)) return 'needs_application';
    const { joinHandle = '' } = roomInvitations.exchange(user.id, room.id, token);
    return roomInvitations.join(user, joinHandle, note).outcome;
  }

  function verify(
    request: FastifyRequest<{ Body: Verification }>,
    reply: FastifyReply,
    roomId: string,
    token?: string,
  ) {
    requireCode(request.body);
    const { user } = accounts.ofPhone(request.body.phone);
    const room = rooms.get(roomId);
    const outcome = outcomeFor(room, user, token, request.body.message);
    // Only "joined" leads to a session and its cookie. Other outcomes are just reported.
    const answer = outcome === 'joined' ? grantAccess(request, reply, room, user.id) : { outcome };
    // Set whatever the outcome is, so that somebody who still has to apply can use the join route
    // below. Fastify keeps both cookies when this is the second one.
    setCookie(reply, VISITOR, guests.addVisitor(user.id), ACCESS_SECONDS);
    return { ...answer, nicknameSetup: guests.nicknameSetup(user) };
  }

  // Both addresses do the same, because verify already joins the person where the policy allows
  // it.
  for (const action of ['verify-phone', 'verify-phone-and-join']) {
    app.post<{ Body: Verification }>(`/room-invites/scoped/${action}`, (request, reply) => {
      const [roomId, token] = invitationOf(request);
      // The cookie holds the invitation opened last. If two rooms are open in two tabs, a request
      // from the older tab is refused instead of joining the wrong room.
      if (request.body.roomId !== roomId) throw new HttpError(400, 'invite_invalid');
      return verify(request, reply, roomId, token);
    });
  }

  app.post<ById & { Body: Verification }>(
    '/room-browser/:id/scoped/verify-phone',
    (request, reply) => verify(request, reply, request.params.id),
  );

  app.post<{ Body: { roomId: string; message: string } }>(
    '/room-invites/scoped/join',
    (request, reply) => {
      // The visitor's cookie replaces the phone number and code here. It is checked before the
      // invitation, so without it the answer is 401 even if the invitation is missing too.
      const user = accounts.byId(guests.visitor(readCookie(request.headers, VISITOR)) ?? '')?.user;
      if (!user) throw new HttpError(401, 'phone_verification_required');
      const [roomId, token] = invitationOf(request);
      if (request.body.roomId !== roomId) throw new HttpError(400, 'invite_invalid');
      const { joinHandle = '' } = roomInvitations.exchange(user.id, roomId, token);
      // A person who already has a state in the room keeps it, and join isn't called a second
      // time.
      const outcome =
        entryStateOf(rooms.get(roomId), user.id) ??
        roomInvitations.join(user, joinHandle, request.body.message).outcome;
      if (outcome !== 'joined') return { outcome, scopedPath: pagePath(roomId) };
      return grantAccess(request, reply, rooms.get(roomId), user.id);
    },
  );

  app.post<ById>('/room-browser/:id/qr/create', ({ params }) => ({
    roomName: rooms.get(params.id).name,
  }));

  app.get('/room-browser/bootstrap', (request) => {
    const { userId, roomId, session } = guestOf(state, request);
    const room = rooms.visible(userId, roomId);
    const { messages, hasMore } = rooms.messages(userId, roomId, { limit: OPENING_SIZE });
    // The room's details come first, so the fields below win where names are equal.
    return {
      ...rooms.detail(userId, room),
      currentUser: { id: userId, name: accounts.byId(userId)?.user.name },
      members: rooms.membersOf(userId, room),
      messages,
      hasOlder: hasMore,
      expiresAt: session.expiresAt,
      browserLogoutAvailable: true,
    };
  });

  app.post('/room-browser/logout', (request, reply) => {
    const { userId, roomId, sessionId } = guestOf(state, request);
    // Ends the session in the state before the cookie is deleted, so a kept copy of the cookie is
    // of no more use. Accesses to other rooms have their own cookies and stay.
    guests.endSession(rooms.get(roomId), userId, sessionId);
    setCookie(reply, accessCookie(roomId), '', 0);
    return {};
  });
}
