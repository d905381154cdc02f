import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { RoomAttachmentUploadRequest, RoomAttachmentUploadTicket } from '@/model/room/room';
import { saveToDownloads } from '@/platform/downloads';
import { cacheFolder, readFileBytes, readFileSize } from '@/platform/files';
import { addToPhotoLibrary, requestPhotoLibraryWrite } from '@/platform/photoLibrary';
import { useAuthStore } from '@/service/sign-in/authStore';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { type LocalService, startLocalService } from '../../../local-service/server';
import { downloadRoomAttachment, loadRoomAttachmentPreview } from './roomAttachmentDownload';
import { buildNativeRoomPickedMedia, type RoomAttachmentSource } from './roomAttachmentSource';
import { usableStorageAddress } from './storageAddress';
import { uploadRoomAttachment } from './uploadRoomAttachment';
import { ROOM_ATTACHMENT_MAX_BYTES, uploadRoomAttachmentWith } from './uploadRoomAttachmentWith';
import { uploadScopedRoomAttachment } from './uploadScopedRoomAttachment';

let service: LocalService;
let control: LocalService['control'];
let roomId: string;
vi.mock('@/service/http/serverAddress', () => ({ getServerUrl: () => service.url }));
vi.mock('@/platform/downloads');
vi.mock('@/platform/photoLibrary');
vi.mock('@/platform/files', { spy: true });

/**
 * A view into a larger buffer, as file readers return it. Only the three bytes in the view may be
 * sent.
 */
const BYTES = new Uint8Array([9, 1, 2, 3, 9]).subarray(1, 4);
const source = (fields?: Partial<RoomAttachmentSource>): RoomAttachmentSource => ({
  name: '清单.pdf',
  mimeType: 'application/pdf',
  size: 0,
  readBytes: () => BYTES,
  ...fields,
});
const asked = () => control.requests().map(({ name }) => name.replace(/\/\w+_[\w-]+/g, ''));
const warn = vi.spyOn(console, 'warn');

beforeEach(async () => {
  vi.clearAllMocks();
  warn.mockImplementation(() => {});
  service = await startLocalService();
  control = service.control;
  const { token, refreshToken, user } = control.signIn();
  await useAuthStore.getState().login(token, refreshToken, user);
  roomId = control.addRoom(user.id, { name: 'Files' });
  control.clearRequests();
});
afterEach(async () => {
  vi.unstubAllGlobals();
  await service.close();
});

test.each([
  ['https://storage.example/a?signature=1', true],
  ['{service}/storage/a', true],
  ['http://storage.example/a', false],
  ['http://127.0.0.1:1/storage/a', false],
  ['blob:{service}/a', false],
  ['https://me@storage.example/a', false],
  ['https://:secret@storage.example/a', false],
  ['https://storage.example/a#b', false],
  ['/storage/a', false],
])('the address %s may be used: %s', (pattern, usable) => {
  const address = pattern.replace('{service}', service.url);
  expect(usableStorageAddress(address)).toBe(usable ? address : null);
});

describe('uploading', () => {
  test("the bytes are sent to the storage with only the upload ticket's headers", async () => {
    const fetched = vi.fn(fetch);
    vi.stubGlobal('fetch', fetched);
    const id = await uploadRoomAttachment(roomId, source({ mimeType: 'Audio/MPEG; codecs=mp3' }));

    const request = control.requests()[0]?.body as RoomAttachmentUploadRequest;
    expect(request).toMatchObject({ mediaKind: 'audio', mimeType: 'audio/mpeg', byteSize: 3 });
    expect(fetched.mock.calls[1]?.[1]?.headers).toEqual({
      'content-type': 'audio/mpeg',
      'x-oss-meta-sha256': request.sha256,
    });
    const stored = await fetch(await loadRoomAttachmentPreview(roomId, id));
    expect([...new Uint8Array(await stored.arrayBuffer())]).toEqual([1, 2, 3]);
  });

  test.each<[string, Partial<RoomAttachmentSource>]>([
    ['empty_file', { readBytes: () => new Uint8Array(0) }],
    ['file_too_large:104857600', { readBytes: () => new Uint8Array(104857601) }],
    ['attachment_size_changed', { size: 4 }],
    ['missing_attachment_data', { readBytes: undefined }],
  ])('%s is thrown before any request', async (failure, fields) => {
    await expect(uploadRoomAttachment(roomId, source(fields))).rejects.toThrow(failure);
    expect(asked()).toEqual([]);
  });

  test('a video from the library is read only if its size is within the limit', async () => {
    const video = buildNativeRoomPickedMedia({ uri: 'file:///a.mov', size: 7 }, 1700, 1);
    vi.mocked(readFileSize).mockResolvedValueOnce(ROOM_ATTACHMENT_MAX_BYTES + 1);
    await expect(uploadRoomAttachment(roomId, video)).rejects.toThrow('file_too_large');
    expect(readFileBytes).not.toHaveBeenCalled();

    vi.mocked(readFileSize).mockResolvedValueOnce(ROOM_ATTACHMENT_MAX_BYTES);
    vi.mocked(readFileBytes).mockResolvedValueOnce(BYTES);
    await uploadRoomAttachment(roomId, video);
    expect(control.requests()[0]?.body).toMatchObject({ name: 'media_1700_2', mediaKind: 'file' });
  });

  test.each<[keyof RoomAttachmentUploadTicket | 'headers', object]>([
    ['attachment', { sha256: '0'.repeat(64) }],
    ['attachment', { byteSize: 3 }],
    ['attachment', { roomId: 'another' }],
    ['attachment', { mimeType: 'text/html' }],
    ['attachment', { id: '' }],
    ['upload', { method: 'POST' }],
    ['upload', { url: 'http://storage.example/a' }],
    ['upload', { headers: null }],
    ['headers', { 'content-type': 'text/html' }],
    ['headers', { 'x-oss-meta-sha256': '0'.repeat(64) }],
  ])('with a wrong ticket (%s: %j), nothing is sent to the storage', async (part, change) => {
    const complete = vi.fn();
    async function initialize(request: RoomAttachmentUploadRequest) {
      const ticket = await roomAccountClient.initializeAttachment(roomId, request);
      Object.assign(part === 'headers' ? ticket.upload.headers : ticket[part], change);
      return ticket;
    }
    const upload = uploadRoomAttachmentWith(roomId, source(), { initialize, complete });
    await expect(upload).rejects.toThrow('invalid_room_attachment_upload');
    expect(control.requests('PUT *')).toEqual([]);
  });

  test.each([
    [{ type: 'refuse', status: 403 }, []],
    [
      { type: 'redirect' },
      [['[rooms] attachment upload failed at put', { errorName: 'NoAnswerError' }]],
    ],
  ] as const)(
    'an upload that the storage answers with %j is not confirmed',
    async (fault, warnings) => {
      control.next('PUT /storage/*', fault);
      await expect(uploadRoomAttachment(roomId, source())).rejects.toThrow();
      expect(asked()).toEqual(['POST /rooms/attachments/init', 'PUT /storage']);
      expect(warn.mock.calls).toEqual(warnings);
    },
  );

  test('a confirmation for another file is a failure', async () => {
    const attachment = { attachmentId: 'another', status: 'ready' };
    control.next('POST */complete', { type: 'alter', answer: { attachment } });
    const upload = uploadRoomAttachment(roomId, source());
    await expect(upload).rejects.toThrow('invalid_room_attachment_complete');
  });

  test.each([
    ['ready', 'a/1'],
    ['scanning', 'invalid_room_attachment_complete'],
  ])("a guest's upload with the final status %s ends with %s", async (status, outcome) => {
    const called: string[] = [];
    const file = new Blob([BYTES]);
    vi.stubGlobal('fetch', async (url: string, request: RequestInit) => {
      called.push(`${request.method} ${new URL(url).pathname}`);
      if (url.endsWith('/init')) return ticketFor(request);
      // The file itself is sent, because the browser would first copy its bytes.
      if (request.method === 'PUT') expect(request.body).toBe(file);
      return Response.json({ attachment: { attachmentId: 'a/1', status } });
    });
    const picked = source({ readBytes: undefined, file });
    const upload = uploadScopedRoomAttachment(roomId, picked, async () => {});
    expect(await upload.catch((error: Error) => error.message)).toBe(outcome);
    expect(called).toEqual([
      'POST /room-browser/attachments/init',
      'PUT /a',
      'POST /room-browser/attachments/a%2F1/complete',
    ]);
  });

  test('an upload fails if the storage never answers', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    try {
      const asked = vi.fn(async (url: string, request: RequestInit): Promise<Response> => {
        return url.endsWith('/init') ? ticketFor(request) : new Promise(() => {});
      });
      vi.stubGlobal('fetch', asked);
      const upload = uploadScopedRoomAttachment(roomId, source(), async () => {}).catch(
        ({ message }) => message,
      );
      await vi.waitFor(() => expect(asked).toHaveBeenCalledTimes(2));
      await vi.advanceTimersByTimeAsync(31_000);
      expect(await upload).toBe('Request timeout');
    } finally {
      vi.useRealTimers();
    }
  });
});

function ticketFor({ body }: RequestInit): Response {
  const { sha256, mimeType } = JSON.parse(`${body}`);
  const headers = { 'content-type': mimeType, 'x-oss-meta-sha256': sha256 };
  return Response.json({
    attachment: { id: 'a/1', roomId, byteSize: '3', sha256, mimeType },
    upload: { url: 'https://storage.example/a', method: 'PUT', headers },
  });
}

describe('saving', () => {
  const scratch = cacheFolder('downloads');
  const written = async () => (await scratch.list()).map(({ name }) => name);
  async function uploaded(name: string, mimeType = 'application/pdf') {
    const attachmentId = await uploadRoomAttachment(roomId, source({ name, mimeType }));
    return { attachmentId, name, mimeType, byteSize: '3' };
  }

  beforeEach(async () => {
    vi.mocked(saveToDownloads).mockResolvedValue('saved');
    vi.mocked(requestPhotoLibraryWrite).mockResolvedValue(true);
    vi.mocked(addToPhotoLibrary).mockResolvedValue('library');
    await scratch.clear();
  });

  test.each([
    ['../../x.pdf', 'application/pdf', 'downloads', 'x.pdf'],
    ['logo', 'image/svg+xml', 'downloads', 'logo'],
    ['clip.webm', 'video/webm', 'library', 'clip.webm'],
    ['media_1700_1', 'image/jpeg', 'library', 'media_1700_1.jpg'],
  ])('%s (%s) is saved to the %s as %s', async (name, mimeType, place, savedAs) => {
    expect(await downloadRoomAttachment(roomId, await uploaded(name, mimeType))).toBe(place);
    expect(await written()).toEqual([savedAs]);
    expect(place === 'library' ? addToPhotoLibrary : saveToDownloads).toHaveBeenCalledOnce();
  });

  test('every preview and save asks for a new address', async () => {
    const file = await uploaded('a.pdf');
    await loadRoomAttachmentPreview(roomId, file.attachmentId);
    await loadRoomAttachmentPreview(roomId, file.attachmentId);
    await downloadRoomAttachment(roomId, file);
    expect(control.requests('GET */download')).toHaveLength(3);
  });

  test.each([
    ['GET */download', { type: 'alter', answer: { downloadUrl: 7 } }, 'invalid_room_attachment'],
    ['GET /storage/*', { type: 'refuse', status: 403, text: 'abc' }, 'download_failed'],
    ['GET /storage/*', { type: 'refuse', status: 200, text: 'ab' }, 'download_size_changed'],
    ['GET /storage/*', { type: 'redirect' }, 'fetch failed'],
  ] as const)('if %s gets the fault %j, nothing is saved', async (call, fault, failure) => {
    const file = await uploaded('a.pdf');
    control.next(call, fault);
    await expect(downloadRoomAttachment(roomId, file)).rejects.toThrow(failure);
    expect(await written()).toEqual([]);
  });

  test('a download that stops in the middle fails', async () => {
    const file = await uploaded('a.pdf');
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    try {
      const { fetch } = globalThis;
      const arrayBuffer = vi.fn(() => new Promise(() => {}));
      vi.stubGlobal('fetch', (url: string, request?: RequestInit) =>
        url.includes('/storage/')
          ? Promise.resolve({ ok: true, arrayBuffer })
          : fetch(url, request),
      );
      const saving = downloadRoomAttachment(roomId, file).catch(({ message }) => message);
      await vi.waitFor(() => expect(arrayBuffer).toHaveBeenCalled());
      await vi.advanceTimersByTimeAsync(31_000);
      expect(await saving).toBe('Request timeout');
    } finally {
      vi.useRealTimers();
    }
  });
});
