/*
 * Works out who is calling and in which room, so that the routes of a conversation can be written
 * once for accounts and guests.
 */
import type { FastifyRequest } from 'fastify';
import { HttpError } from '../errors';
import type { ServiceState } from '../state/state';
import { accessCookie, readCookie } from './cookies';

/** A room's conversation has two APIs: accounts name the room in the path, guests in a header. */
export interface RoomApi {
  /**
   * The start of each route's path. The routes append their own part, such as /messages.
   */
  path: string;
  callerOf(request: FastifyRequest): { userId: string; roomId: string };
}

/**
 * The room's id names the cookie, the cookie's secret leads to the access, and the access leads to
 * the session. If a step finds nothing, the answer is the same 401. Each successful call also
 * renews lastSeenAt.
 */
export function guestOf({ guests }: ServiceState, { headers }: Pick<FastifyRequest, 'headers'>) {
  const roomId = String(headers['x-vantorel-room-id'] ?? '');
  const access = guests.find(roomId, readCookie(headers, accessCookie(roomId)));
  const session = access && guests.sessionOf(access);
  if (!session) throw new HttpError(401, 'room_browser_session_required');
  session.lastSeenAt = new Date().toISOString();
  return { ...access, session };
}

export const roomApis = (state: ServiceState): RoomApi[] => [
  {
    path: '/rooms/:id',
    callerOf: ({ headers, params }) => ({
      userId: state.accounts.authenticate(headers.authorization).account.user.id,
      roomId: (params as { id: string }).id,
    }),
  },
  { path: '/room-browser', callerOf: (request) => guestOf(state, request) },
];
