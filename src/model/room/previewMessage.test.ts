import { expect, test, vi } from 'vitest';
import { resolveRoomMessagePreview } from './previewMessage';
import type { RoomMessage } from './room';

const said = (sequence: number, fields: object = {}) =>
  ({
    sequence: `${sequence}`,
    kind: 'text',
    text: 'Hi',
    attachments: [],
    ...fields,
  }) as unknown as RoomMessage;
const joined = (sequence: number) => said(sequence, { kind: 'system' });

test('the preview is the newest message that is no notice, however far back', async () => {
  const pages: Record<string, RoomMessage[]> = {
    13: [said(11, { deletedAt: 'then' }), said(12, { text: ' ' }), said(14)],
    11: [said(9), said(10)],
  };
  const loadPage = async (before: string) => ({ messages: pages[before] ?? [], hasMore: true });
  expect(await resolveRoomMessagePreview(joined(13), loadPage)).toEqual(said(10));
});

test('the search ends when a page has no older messages', async () => {
  const loadPage = vi.fn(async () => ({ messages: [joined(4)], hasMore: true }));
  expect(await resolveRoomMessagePreview(joined(5), loadPage)).toBeNull();
  expect(loadPage).toHaveBeenCalledTimes(2);
});
