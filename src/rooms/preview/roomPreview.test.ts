import { expect, test } from 'vitest';
import { i18n } from '@/i18n/setup';
import type { RoomMember, RoomMessage } from '@/model/room/room';
import { getRoomAvatarRows } from './groupAvatarRules';
import { formatRoomPreview } from './roomPreview';

const said = (sequence: number, fields: object = {}) =>
  ({
    sequence: `${sequence}`,
    kind: 'text',
    text: 'Hi',
    attachments: [],
    author: { displayName: 'Maya' },
    ...fields,
  }) as unknown as RoomMessage;
test.each([
  [['file', 'image'], 'Maya: [Image]'],
  [['audio'], 'Maya: [Voice message]'],
  [['video'], 'Maya: [File]'],
  [[], 'No messages yet'],
])('a message of only %j reads %s', (kinds, text) => {
  const message = said(1, { text: '', attachments: kinds.map((mediaKind) => ({ mediaKind })) });
  expect(formatRoomPreview(message, i18n.getFixedT('en'))).toBe(text);
});

test('a message is no markdown', () => {
  const message = said(1, { text: ' __init__.py\n is *missing* ' });
  expect(formatRoomPreview(message, i18n.getFixedT('en'))).toBe('Maya: __init__.py is *missing*');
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
