/*
 * Lets a person with an account join a room in two steps: exchange turns an invitation's token
 * into a handle, and join uses the handle.
 */
import type { FastifyInstance } from 'fastify';
import type { ServiceState } from '../state/state';

export function roomInvitationRoutes(app: FastifyInstance, state: ServiceState): void {
  const { accounts, roomInvitations } = state;
  // Returns the whole user, because join needs it; exchange takes just the id.
  const userOf = (authorization?: string) => accounts.authenticate(authorization).account.user;

  // Needs no sign-in. The returned id and token are what the exchange route expects.
  app.get('/public/official-room', () => {
    const { id, invite, name } = roomInvitations.officialRoom();
    return { roomId: id, inviteToken: invite.id, name };
  });

  app.post<{ Body: { roomId: string; token: string } }>(
    '/room-invites/native/exchange',
    ({ headers, body }) =>
      roomInvitations.exchange(userOf(headers.authorization).id, body.roomId, body.token),
  );

  app.post<{ Body: { joinHandle: string; message?: string } }>(
    '/room-invites/native/join',
    ({ headers, body }) =>
      roomInvitations.join(userOf(headers.authorization), body.joinHandle, body.message),
  );
}
