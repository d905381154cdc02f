import { randomUUID } from 'node:crypto';
import type { IncomingHttpHeaders } from 'node:http';
import type { FastifyInstance } from 'fastify';
import type { RoomAttachmentUploadRequest } from '@/model/room/room';
import { HttpError } from '../errors';
import { registerFile, sha256Of } from '../state/roomFiles';
import type { ServiceState } from '../state/state';
import type { RoomAttachmentFile } from '../state/storedRoom';
import { roomApis } from './roomCallers';
import type { ById } from './rooms';

interface FileById {
  Params: { fileId: string };
}

const inAnHour = () => new Date(Date.now() + 3_600_000).toISOString();

const signedHeaders = ({ attachment, sha256 }: RoomAttachmentFile) => ({
  'content-type': attachment.mimeType,
  'x-oss-meta-sha256': sha256,
});

/** Replaces the separate storage server for the files of rooms. */
export function roomStorageRoutes(app: FastifyInstance, state: ServiceState): void {
  const { rooms } = state;
  const fileOf = (id: string, roomId?: string) => {
    const file = rooms.files.get(id);
    if (!file || (roomId && file.roomId !== roomId)) {
      throw new HttpError(404, 'attachment_not_found');
    }
    if (file.attachment.status === 'expired') throw new HttpError(410, 'attachment_expired');
    return file;
  };

  for (const { path, callerOf } of roomApis(state)) {
    app.post<{ Body: RoomAttachmentUploadRequest }>(`${path}/attachments/init`, (request) => {
      const { userId, roomId } = callerOf(request);
      const file = registerFile(rooms, rooms.joined(userId, roomId).room.id, request.body);
      const { attachmentId: id, byteSize, mimeType } = file.attachment;
      return {
        attachment: { id, roomId, byteSize, sha256: file.sha256, mimeType },
        upload: {
          url: `http://${request.host}/storage/${id}`,
          method: 'PUT',
          headers: signedHeaders(file),
          expiresAt: inAnHour(),
        },
      };
    });

    app.post<FileById>(`${path}/attachments/:fileId/complete`, (request) => {
      const { userId, roomId } = callerOf(request);
      rooms.joined(userId, roomId);
      const { attachment, bytes } = fileOf(request.params.fileId, roomId);
      if (String(bytes?.length) !== attachment.byteSize) {
        throw new HttpError(409, 'attachment_incomplete');
      }
      attachment.status = 'ready';
      return { attachment: { attachmentId: attachment.attachmentId, status: 'ready' } };
    });

    app.get<FileById>(`${path}/attachments/:fileId/download`, (request) => {
      const { userId, roomId } = callerOf(request);
      const { fileId } = request.params;
      rooms.visible(userId, roomId);
      fileOf(fileId, roomId);
      const downloadUrl = `http://${request.host}/storage/${fileId}?signature=${randomUUID()}`;
      return { downloadUrl, expiresAt: inAnHour() };
    });
  }

  // A file is stored as it is sent, even if it contains JSON.
  app.register(async (storage) => {
    storage.removeAllContentTypeParsers();
    storage.addContentTypeParser('*', { parseAs: 'buffer' }, (_request, body, done) =>
      done(null, body),
    );
    storage.put<ById & { Body?: Buffer }>('/storage/:id', ({ headers, params, body }) => {
      const file = fileOf(params.id);
      if (!isSignedFor(headers, file)) throw new HttpError(403, 'signature_does_not_match');
      if (!body || sha256Of(body) !== file.sha256) throw new HttpError(400, 'invalid_digest');
      file.bytes = body;
      return {};
    });
  });

  app.get<ById>('/storage/:id', ({ headers, params }, reply) => {
    const { attachment, bytes } = fileOf(params.id);
    if (!bytes) throw new HttpError(404, 'attachment_not_found');
    const range = rangeOf(headers.range, bytes.length);
    reply.type(attachment.mimeType).header('accept-ranges', 'bytes');
    if (!range) return reply.send(bytes);
    const { first, last } = range;
    if (first > last)
      return reply.code(416).header('content-range', `bytes */${bytes.length}`).send();
    reply.code(206).header('content-range', `bytes ${first}-${last}/${bytes.length}`);
    return reply.send(bytes.subarray(first, last + 1));
  });
}

/** Whether an upload has exactly the headers that its address was signed for. */
function isSignedFor(headers: IncomingHttpHeaders, file: RoomAttachmentFile): boolean {
  const signed: Record<string, string> = signedHeaders(file);
  const sent = Object.keys(headers).filter((name) => /^(authorization$|x-oss-)/.test(name));
  return [...Object.keys(signed), ...sent].every((name) => headers[name] === signed[name]);
}

function rangeOf(header: string | undefined, length: number) {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (from) return { first: Number(from), last: Math.min(to ? Number(to) : length, length - 1) };
  return to ? { first: Math.max(0, length - Number(to)), last: length - 1 } : null;
}
