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
  ['Bo paused work. Reason: quota', 'Bo 已暂停工作：quota'],
  ["Bo's machine is offline and cannot respond to this message.", /^Bo 所在机器不在线/],
  ['Bo is paused and will not respond to this message.', /^Bo 已暂停工作，不会回复/],
  ['Bo is recovering and cannot respond to this message yet.', /^Bo 正在恢复中/],
  ['Bo is temporarily unable to respond to this message.', /^Bo 暂时无法回复/],
  ['Bo changed work mode to paused.', '暂无消息'],
  ['Bo joined the Room with work paused.', '暂无消息'],
])('of the notices, only those of a silent agent are previews: "%s"', (text, preview) => {
  const message = said(1, { kind: 'system', source: 'system', text });
  expect(formatRoomPreview(message, i18n.getFixedT('zh'))).toMatch(preview);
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
