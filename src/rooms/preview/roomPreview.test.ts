import { expect, test, vi } from 'vitest';
import { i18n } from '@/i18n/setup';
import type { RoomMember, RoomMessage } from '@/model/room/room';
import { getRoomAvatarRows } from './groupAvatarRules';
import { formatRoomPreview, resolveRoomMessagePreview } from './roomPreview';

const said = (sequence: number, fields: object = {}) =>
  ({
    sequence: `${sequence}`,
    kind: 'text',
    text: 'Hi',
    attachments: [],
    author: { displayName: 'Maya' },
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

test.each([
  [['file', 'image'], 'Maya: [Image]'],
  [['audio'], 'Maya: [Voice message]'],
  [['video'], 'Maya: [File]'],
  [[], 'No messages yet'],
])('a message of only %j reads %s', (kinds, text) => {
  const message = said(1, { text: '', attachments: kinds.map((mediaKind) => ({ mediaKind })) });
  expect(formatRoomPreview(message, i18n.getFixedT('en'))).toBe(text);
});

test.each([
  ['', []],
  ['321', ['1', '23']],
  ['54321', ['12', '34']],
])('people who joined on the days %s are arranged as %j', (days, rows) => {
  const people = [...days].map((id) => ({
    id,
    principalType: 'human',
    joinedAt: `2026-01-0${id}`,
  }));
  const members = [{ id: 'bot', principalType: 'agent' }, ...people] as RoomMember[];
  expect(getRoomAvatarRows(members).map((row) => row.map(({ id }) => id).join(''))).toEqual(rows);
});
