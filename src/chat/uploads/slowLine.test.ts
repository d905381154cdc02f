import { afterEach, expect, test, vi } from 'vitest';
import { delay } from '@/model/async/delay';
import {
  PERSONAL_ATTACHMENT_CHUNK_BYTES,
  type SendTransferRequest,
  uploadPersonalAttachment,
} from './personalAttachmentTransfer';
import { freeBytesOnLine, sendOnLine } from './sharedLine';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('over a line of 20 KB/s, "Stop" never waits for long behind six photos', async () => {
  vi.useFakeTimers();
  // The real digest would take another time in each run.
  vi.spyOn(crypto.subtle, 'digest').mockResolvedValue(new ArrayBuffer(32));
  const bytes = new Uint8Array(500_000);
  const photo = { name: 'a.jpg', mimeType: 'image/jpeg', kind: 'file' } as const;
  const uploaded = { ...photo, path: 'a', byteSize: bytes.length, sha256: '00'.repeat(32) };
  /** When everything that was sent so far has crossed the line. */
  let freeAt = 0;
  let longestMs = 0;
  const send: SendTransferRequest = async (_, { params }) => {
    const now = performance.now();
    freeAt = Math.max(now, freeAt) + JSON.stringify(params).length / 20;
    const ms = freeAt - now + 600;
    longestMs = Math.max(longestMs, ms);
    await delay(ms);
    const written = Buffer.from(`${params.data}`, 'base64').length;
    const progress = { offsets: {}, written, nextOffset: Number(params.offset) + written };
    const payload = { ...params, ...uploaded, ...progress, reused: false };
    return { type: 'res', id: '', ok: true, payload };
  };
  const upload = async (transferId: string, startMs: number) => {
    await delay(startMs);
    const machine = { machineId: 'm', daemonInstallationId: 'd', rootPath: '~', timeoutMs: 1e6 };
    const files = [{ ...photo, bytes: async () => bytes }];
    const line = { isOnline: () => true, connected: async () => {} };
    return uploadPersonalAttachment({ ...machine, ...line, ...photo, transferId, files, send });
  };
  const starts = [0, 0, 0, 3000, 3000, 3000];
  const uploads = Promise.all(starts.map((startMs, n) => upload(`${n}`, startMs)));
  await vi.runAllTimersAsync();
  expect(await uploads).toHaveLength(6);
  expect(longestMs).toBeLessThan(13_000);
});

test('on a good line, a tiny chunk does not make the chunks of other files small', async () => {
  vi.useFakeTimers();
  const send = async (length: number) => {
    const answer = sendOnLine(length, () => delay(600));
    const free = freeBytesOnLine();
    await vi.runAllTimersAsync();
    await answer;
    return free;
  };
  await send(500_000);
  await send(10);
  expect(await send(500_000)).toBeGreaterThan(PERSONAL_ATTACHMENT_CHUNK_BYTES);
});
