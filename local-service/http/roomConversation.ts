/*
 * Serves the invitation link, the messages and the read state of a room. Each route exists twice,
 * once for accounts and once for guests; callerOf hides the difference, and the rest works with a
 * user id and a room id.
 */
import type { FastifyInstance } from 'fastify';
import type { RoomMessageDraft } from '@/model/room/room';
import type { ServiceState } from '../state/state';
import type { StoredRoom } from '../state/storedRoom';
import { roomApis } from './roomCallers';

/**
 * The invitation's id is also the token in the address. The room's id is encoded so that it stays
 * one part of the path: "a/b" becomes "a%2Fb".
 */
export const invitationOf = ({ webApp }: ServiceState, room: StoredRoom) => ({
  invite: {
    id: room.invite.id,
    status: 'active',
    expiresAt: null,
    url: `${webApp.invitations}/spaces/${encodeURIComponent(room.id)}?invite=${room.invite.id}`,
    version: room.invite.version,
    joinPolicy: room.joinPolicy,
  },
});

/** A member's requests in a room, for accounts and for guests. */
export function roomConversationRoutes(app: FastifyInstance, state: ServiceState): void {
  const { rooms } = state;
  // Registers, for example, both /rooms/:id/messages and /room-browser/messages with the same
  // handler.
  for (const { path, callerOf } of roomApis(state)) {
    app.get(`${path}/invite-link`, (request) => {
      const { userId, roomId } = callerOf(request);
      return invitationOf(state, rooms.joined(userId, roomId).room);
    });

    app.get<{ Querystring: { after?: string; before?: string; limit?: string } }>(
      `${path}/messages`,
      (request) => {
        const { userId, roomId } = callerOf(request);
        const { after, before, limit = 50 } = request.query;
        // Sequences arrive as text and become BigInt, since a number is exact only up to
        // 9007199254740991. The text "0" isn't empty, so it is passed on as a real bound.
        return rooms.messages(userId, roomId, {
          ...(after && { after: BigInt(after) }),
          ...(before && { before: BigInt(before) }),
          limit: Number(limit),
        });
      },
    );

    app.post<{ Body: RoomMessageDraft }>(`${path}/messages`, (request) => {
      const { userId, roomId } = callerOf(request);
      return { message: rooms.send(userId, roomId, request.body) };
    });

    app.post<{ Body: { lastReadSequence: string } }>(`${path}/read-state`, (request) => {
      const { userId, roomId } = callerOf(request);
      // markRead takes the room itself, not its id, so the room is first looked up for this
      // caller.
      const room = rooms.visible(userId, roomId);
      rooms.markRead(userId, room, BigInt(request.body.lastReadSequence));
      return {};
    });
  }
}
