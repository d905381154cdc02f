/*
 * Lets a person with an account open a room in a browser and manage the browser sessions that
 * result. The confirm route adds a session through guests, the two lists read sessions from the
 * person's view of a room, and the delete route ends one.
 */
import type { FastifyInstance } from 'fastify';
import type { ServiceState } from '../state/state';
import type { ById, PartById } from './rooms';

/** A person's browser asks for access to one room, and the person approves on the phone. */
export function roomBrowserRoutes(app: FastifyInstance, state: ServiceState): void {
  const { accounts, rooms, guests } = state;
  const userOf = (authorization?: string) => accounts.authenticate(authorization).account.user.id;
  // Lives as long as this app, and tokens are not removed from it. A newly created app starts with
  // none.
  const approved = new Set<string>();
  const viewOf = (authorization: string | undefined, roomId: string) => {
    const userId = userOf(authorization);
    return rooms.viewOf(rooms.visible(userId, roomId), userId);
  };

  app.post<ById>('/room-browser/:id/qr/preview', ({ headers, params }) => {
    return { roomName: rooms.visible(userOf(headers.authorization), params.id).name };
  });

  app.post<ById & { Body?: { token?: string } }>(
    '/room-browser/:id/qr/confirm',
    ({ headers, params, body }) => {
      const userId = userOf(headers.authorization);
      // Confirming goes through rooms.joined, while the preview above is content with
      // rooms.visible.
      const { room } = rooms.joined(userId, params.id);
      // Each browser shows its own token. A repeated approval gives no second access.
      if (!body?.token || !approved.has(body.token)) guests.addSession(room, userId);
      // Remembered after the session was added, so a failed attempt can be repeated with the same
      // token. Confirming "a" twice adds one session; confirming twice without a token adds two.
      if (body?.token) approved.add(body.token);
      return {};
    },
  );

  app.get('/room-browser/authorizations', ({ headers }) => {
    const userId = userOf(headers.authorization);
    // Collects the sessions of all the person's rooms in one flat list. A session that expires at
    // this very moment is already left out.
    const sessions = rooms.of(userId).flatMap((room) =>
      rooms
        .viewOf(room, userId)
        .browserSessions.filter(({ expiresAt }) => Date.parse(expiresAt) > Date.now())
        .map(({ id, expiresAt }) => ({ id, roomId: room.id, expiresAt })),
    );
    return { sessions };
  });

  app.get<ById>('/rooms/:id/browser-sessions', ({ headers, params }) => ({
    sessions: viewOf(headers.authorization, params.id).browserSessions,
  }));

  app.delete<PartById>('/rooms/:id/browser-sessions/:partId', ({ headers, params }) => {
    const userId = userOf(headers.authorization);
    // The room is looked up with the caller's id, and that id is passed on too, next to the
    // session's.
    guests.endSession(rooms.visible(userId, params.id), userId, params.partId);
    return { status: 'revoked' };
  });
}
