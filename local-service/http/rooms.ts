import { randomUUID } from 'node:crypto';
import type { FastifyInstance } from 'fastify';
import type {
  RoomActivationMode,
  RoomAttachmentUploadRequest,
  RoomJoinPolicy,
  RoomMessageDraft,
  RoomVisibility,
} from '@/model/room';
import { HttpError } from '../errors';
import type { ServiceState } from '../state/state';
import type { StoredRoom } from '../state/storedRoom';
import { requireCode } from './auth';

interface ById {
  Params: { id: string };
}

interface PartById {
  Params: { id: string; partId: string };
}

const HOUR_MS = 3_600_000;

export function roomRoutes(app: FastifyInstance, state: ServiceState): void {
  const { accounts, rooms } = state;
  const accountOf = (authorization?: string) => accounts.authenticate(authorization).account;
  const userOf = (authorization?: string) => accountOf(authorization).user.id;

  app.get('/rooms', ({ headers }) => ({ rooms: rooms.list(userOf(headers.authorization)) }));

  app.get('/rooms/join-requests/mine', ({ headers }) => ({
    joinRequests: rooms.myJoinRequests(userOf(headers.authorization)),
  }));

  app.get<ById>('/rooms/session/:id/binding', ({ headers, params }) => {
    userOf(headers.authorization);
    const bound = rooms.bindingOf(params.id);
    if (!bound) return { binding: null };
    const { id, status, activationMode } = bound.binding;
    const { id: roomId, name, status: roomStatus } = bound.room;
    const room = { id: roomId, name, status: roomStatus };
    return { binding: { id, status, activationMode, agentDisplayName: bound.displayAlias, room } };
  });

  app.post<{ Body: { name: string; visibility: RoomVisibility; joinPolicy: RoomJoinPolicy } }>(
    '/rooms',
    ({ headers, body }) => {
      const { user } = accountOf(headers.authorization);
      if (!user.name || user.nameSetupRequired) throw new HttpError(409, 'profile_name_required');
      const { name, visibility, joinPolicy } = body;
      const { id } = rooms.create(user, { name, visibility, joinPolicy });
      return { room: rooms.list(user.id).find((room) => room.id === id) };
    },
  );

  app.get<ById>('/rooms/:id', ({ headers, params }) => {
    const userId = userOf(headers.authorization);
    return rooms.detail(userId, rooms.visible(userId, params.id));
  });

  app.patch<
    ById & { Body: { name?: string; joinPolicy?: RoomJoinPolicy; maxAgentsPerMember?: number } }
  >('/rooms/:id', ({ headers, params, body }) => {
    const userId = userOf(headers.authorization);
    const room = rooms.managed(userId, params.id);
    const { name, joinPolicy, maxAgentsPerMember } = body;
    rooms.change(room, {
      ...(name !== undefined && { name }),
      ...(joinPolicy !== undefined && { joinPolicy }),
      ...(maxAgentsPerMember !== undefined && { maxAgentsPerMember }),
    });
    return { room: rooms.detail(userId, room).room };
  });

  app.delete<ById>('/rooms/:id', ({ headers, params }) => {
    rooms.change(rooms.managed(userOf(headers.authorization), params.id), { status: 'deleted' });
    return {};
  });

  // Somebody who is still a member keeps the room, without what was said so far.
  app.delete<ById>('/rooms/:id/record', ({ headers, params }) => {
    const userId = userOf(headers.authorization);
    const room = rooms.get(params.id);
    const view = rooms.viewOf(room, userId);
    if (view.membershipStatus !== 'active') {
      room.views.delete(userId);
      return { activeMembershipRetained: false };
    }
    view.historyFrom = room.lastSequence + 1n;
    return { activeMembershipRetained: true, historyFromSequence: String(view.historyFrom) };
  });

  app.post<ById>('/rooms/:id/leave', ({ headers, params }) => {
    const userId = userOf(headers.authorization);
    const room = rooms.visible(userId, params.id);
    const { membershipId } = rooms.detail(userId, room);
    rooms.removeMember(room, membershipId ?? '', 'left');
    return {};
  });

  app.patch<
    ById & {
      Body: {
        pinned?: boolean;
        muteRegularNotifications?: boolean;
        muteMentionNotifications?: boolean;
      };
    }
  >('/rooms/:id/preferences', ({ headers, params, body }) => {
    const userId = userOf(headers.authorization);
    const view = rooms.viewOf(rooms.visible(userId, params.id), userId);
    const { pinned, ...muted } = body;
    if (pinned !== undefined) view.pinnedAt = pinned ? new Date().toISOString() : null;
    Object.assign(view, muted);
    const { pinnedAt, muteRegularNotifications, muteMentionNotifications } = view;
    return { pinnedAt, muteRegularNotifications, muteMentionNotifications };
  });

  app.get<ById>('/rooms/:id/members', ({ headers, params }) => {
    const userId = userOf(headers.authorization);
    return { memberships: rooms.membersOf(userId, rooms.visible(userId, params.id)) };
  });

  app.delete<PartById>('/rooms/:id/members/:partId', ({ headers, params }) => {
    const userId = userOf(headers.authorization);
    const room = rooms.visible(userId, params.id);
    const member = room.members.find(({ id }) => id === params.partId);
    // People may take their own agents out; anybody else is for the managers to remove.
    if (member?.ownerUserId !== userId) rooms.managed(userId, params.id);
    rooms.removeMember(room, params.partId, 'removed');
    return {};
  });

  app.patch<PartById & { Body: { activationMode: RoomActivationMode } }>(
    '/rooms/:id/members/:partId/agent-mode',
    ({ headers, params, body }) => {
      const userId = userOf(headers.authorization);
      const room = rooms.visible(userId, params.id);
      return rooms.setAgentMode(userId, room, params.partId, body.activationMode);
    },
  );

  app.get<ById>('/rooms/:id/join-requests', ({ headers, params }) => ({
    joinRequests: rooms
      .managed(userOf(headers.authorization), params.id)
      .joinRequests.filter(({ status }) => status === 'pending'),
  }));

  app.post<PartById & { Body: { decision: 'approve' | 'reject' } }>(
    '/rooms/:id/join-requests/:partId/review',
    ({ headers, params, body }) => {
      const room = rooms.managed(userOf(headers.authorization), params.id);
      const { applicant } = rooms.joinRequest(room, params.partId);
      const approved = body.decision === 'approve' ? accounts.byId(applicant.id)?.user : undefined;
      rooms.settleJoinRequest(room, params.partId, approved);
      return {};
    },
  );

  app.post<PartById>('/rooms/:id/join-requests/:partId/cancel', ({ headers, params }) => {
    const room = rooms.get(params.id);
    const { applicant } = rooms.joinRequest(room, params.partId);
    if (applicant.id !== userOf(headers.authorization)) throw new HttpError(403, 'room_forbidden');
    rooms.settleJoinRequest(room, params.partId);
    return {};
  });

  const invitation = (room: StoredRoom, host: string) => ({
    invite: {
      id: room.invite.id,
      status: 'active',
      expiresAt: null,
      url: `http://${host}/spaces/${encodeURIComponent(room.id)}?invite=${room.invite.id}`,
      version: room.invite.version,
    },
  });

  app.get<ById>('/rooms/:id/invite-link', ({ headers, host, params }) =>
    invitation(rooms.visible(userOf(headers.authorization), params.id), host),
  );

  app.post<ById>('/rooms/:id/invite-link/reset', ({ headers, host, params }) => {
    const room = rooms.managed(userOf(headers.authorization), params.id);
    rooms.resetInvitation(room);
    return invitation(room, host);
  });

  app.get<ById>('/rooms/:id/browser-sessions', ({ headers, params }) => ({
    sessions: rooms.visible(userOf(headers.authorization), params.id).browserSessions,
  }));

  app.delete<PartById>('/rooms/:id/browser-sessions/:partId', ({ headers, params }) => {
    const room = rooms.visible(userOf(headers.authorization), params.id);
    room.browserSessions = room.browserSessions.filter(({ id }) => id !== params.partId);
    return { status: 'revoked' };
  });

  app.get<ById & { Querystring: { after?: string; before?: string; limit?: string } }>(
    '/rooms/:id/messages',
    ({ headers, params, query }) =>
      rooms.messages(userOf(headers.authorization), params.id, {
        ...(query.after && { after: BigInt(query.after) }),
        ...(query.before && { before: BigInt(query.before) }),
        limit: Number(query.limit ?? 50),
      }),
  );

  app.post<ById & { Body: RoomMessageDraft }>(
    '/rooms/:id/messages',
    ({ headers, params, body }) => ({
      message: rooms.send(userOf(headers.authorization), params.id, body),
    }),
  );

  app.post<ById & { Body: { lastReadSequence: string } }>(
    '/rooms/:id/read-state',
    ({ headers, params, body }) => {
      const userId = userOf(headers.authorization);
      const room = rooms.visible(userId, params.id);
      rooms.markRead(userId, room, BigInt(body.lastReadSequence));
      return {};
    },
  );

  attachmentRoutes(app, state);
  browserRoutes(app, state);
}

/** The service itself takes the place of the object storage that keeps the files. */
function attachmentRoutes(app: FastifyInstance, { accounts, rooms }: ServiceState): void {
  const userOf = (authorization?: string) => accounts.authenticate(authorization).account.user.id;
  const inAnHour = () => new Date(Date.now() + HOUR_MS).toISOString();
  const fileOf = (id: string) => {
    const file = rooms.files.get(id);
    if (!file) throw new HttpError(404, 'attachment_not_found');
    return file;
  };

  app.post<ById & { Body: RoomAttachmentUploadRequest }>(
    '/rooms/:id/attachments/init',
    ({ headers, host, params, body }) => {
      const { id: roomId } = rooms.visible(userOf(headers.authorization), params.id);
      const { name, mediaKind, mimeType, sha256 } = body;
      const byteSize = String(body.byteSize);
      const id = `attachment_${randomUUID()}`;
      rooms.files.set(id, {
        roomId,
        sha256,
        attachment: {
          attachmentId: id,
          name,
          mediaKind,
          mimeType,
          byteSize,
          status: 'uploading',
          expiresAt: null,
        },
      });
      return {
        attachment: { id, roomId, byteSize, sha256, mimeType },
        upload: {
          url: `http://${host}/storage/${id}`,
          method: 'PUT',
          headers: { 'content-type': mimeType, 'x-oss-meta-sha256': sha256 },
          expiresAt: inAnHour(),
        },
      };
    },
  );

  // A file is stored as it comes, even when it holds JSON.
  app.register(async (storage) => {
    storage.removeAllContentTypeParsers();
    storage.addContentTypeParser('*', { parseAs: 'buffer' }, (_request, body, done) =>
      done(null, body),
    );
    storage.put<ById & { Body: Buffer }>('/storage/:id', ({ params, body }) => {
      fileOf(params.id).bytes = body;
      return {};
    });
  });

  app.get<ById>('/storage/:id', ({ params }, reply) => {
    const { attachment, bytes } = fileOf(params.id);
    return reply.type(attachment.mimeType).send(bytes);
  });

  app.post<PartById>('/rooms/:id/attachments/:partId/complete', ({ headers, params }) => {
    rooms.visible(userOf(headers.authorization), params.id);
    const { attachment, bytes } = fileOf(params.partId);
    if (String(bytes?.length) !== attachment.byteSize) {
      throw new HttpError(409, 'attachment_incomplete');
    }
    attachment.status = 'ready';
    return { attachment: { attachmentId: attachment.attachmentId, status: 'ready' } };
  });

  app.get<PartById>('/rooms/:id/attachments/:partId/download', ({ headers, host, params }) => {
    rooms.visible(userOf(headers.authorization), params.id);
    fileOf(params.partId);
    return { downloadUrl: `http://${host}/storage/${params.partId}`, expiresAt: inAnHour() };
  });
}

/** A person's browser asks to enter one room, and the phone says yes. */
function browserRoutes(app: FastifyInstance, { accounts, rooms }: ServiceState): void {
  app.post<ById>('/room-browser/:id/qr/preview', ({ headers, params }) => {
    const { account } = accounts.authenticate(headers.authorization);
    return { roomName: rooms.visible(account.user.id, params.id).name };
  });

  app.post<ById>('/room-browser/:id/qr/confirm', ({ headers, params }) => {
    const { account } = accounts.authenticate(headers.authorization);
    const now = new Date().toISOString();
    rooms.visible(account.user.id, params.id).browserSessions.push({
      id: `browser_${randomUUID()}`,
      status: 'active',
      clientLabel: 'Browser',
      createdAt: now,
      lastSeenAt: now,
      expiresAt: new Date(Date.now() + 24 * HOUR_MS).toISOString(),
    });
    return {};
  });

  app.post<ById & { Body: { phone: string; code: string } }>(
    '/room-browser/:id/scoped/verify-phone',
    ({ params, body }) => {
      requireCode(body);
      return { scopedPath: `/spaces/${encodeURIComponent(params.id)}` };
    },
  );

  for (const path of ['verify-phone', 'verify-phone-and-join']) {
    app.post<{ Body: { phone: string; code: string; roomId?: string } }>(
      `/room-invites/scoped/${path}`,
      ({ body }) => {
        requireCode(body);
        return body.roomId ? { scopedPath: `/spaces/${encodeURIComponent(body.roomId)}` } : {};
      },
    );
  }
}
