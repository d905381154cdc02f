import { expect, test, vi } from 'vitest';
import type { RoomMessageAttachment } from '@/model/room/room';
import { openTabWhenKnown, pageOrigin, saveBlob } from '@/platform/browserPage';
import { getServerUrl } from '@/service/http/serverAddress';
import { openGuestAttachment } from './openGuestAttachment';

vi.mock('@/platform/browserPage');

const SERVICE = new URL(getServerUrl()).origin;
const PAGE = 'https://page.example';

test.each([
  [SERVICE, 'image/png', 'opened'],
  [SERVICE, 'Text/Plain; charset=utf-8', 'opened'],
  [PAGE, 'application/pdf', 'opened'],
  ['https://storage.example', 'text/html', 'opened'],
  [SERVICE, 'text/html', 'saved'],
  [PAGE, 'text/html', 'saved'],
  [SERVICE, 'image/svg+xml', 'saved'],
  [SERVICE, 'image/png, text/html', 'saved'],
  [SERVICE, 'image/png; a, text/html', 'saved'],
  [SERVICE, '', 'saved'],
])('a file at %s of the type "%s" is %s', async (origin, mimeType, end) => {
  vi.mocked(pageOrigin).mockReturnValue(PAGE);
  const shown: unknown[] = [];
  vi.mocked(openTabWhenKnown).mockImplementation(async (address) => void shown.push(await address));
  const saved: [string, string][] = [];
  vi.mocked(saveBlob).mockImplementation((name, { type }) => void saved.push([name, type]));
  vi.stubGlobal('fetch', async () => new Response('<p>'));

  const url = `${origin}/a?signature=1`;
  const attachment = { name: 'a.html', mimeType, byteSize: '3' } as RoomMessageAttachment;
  await openGuestAttachment(Promise.resolve(url), attachment);
  const isOpened = end === 'opened';
  expect([shown, saved]).toEqual([[isOpened ? url : null], isOpened ? [] : [['a.html', '']]]);
});
