import { expect, test } from 'vitest';
import { i18n } from '@/i18n/setup';
import type { RoomMember, RoomMessage, RoomMessageAttachment } from '@/model/room/room';
import { formatRoomSystemMessage, isHiddenRoomSystemMessage } from '@/model/room/roomSystemMessage';
import { roomImageGallery } from '@/rooms/attachments/roomImageGallery';
import { describeRoomMessage } from './describeRoomMessage';
import { formatMessageTime, shouldShowRoomTimeSeparator } from './roomMessageTime';

const notice = (text: string) => ({ kind: 'system', text });
const reading = (language: string, text: string) =>
  formatRoomSystemMessage(notice(text), i18n.getFixedT(language));

test.each([
  ['Bo joined the Room.', 'Bo 已加入群聊。'],
  ['Bo left the group chat.', 'Bo 已退出群聊。'],
  ['Bo was removed from the Room.', 'Bo 已被移出群聊。'],
  [
    'Bo joined the Room and will automatically follow group messages.',
    'Bo已加入群聊,将自动跟进群消息.',
  ],
  ['Bo joined the Room and will respond only when mentioned.', 'Bo 已加入群聊，仅在被 @ 时响应。'],
  ['Bo joined the Room with work paused.', 'Bo　已加入群聊，当前已暂停工作。'],
  ['Bo changed work mode to automatically follow group messages.', 'Bo 已改为自动跟进群消息。'],
  ['Bo changed work mode to respond only when mentioned.', 'Bo 已改为仅在被@时响应。'],
  ['Bo changed work mode to paused.', 'Bo 已改为暂停工作。'],
  ['Bo paused work. Reason: quota', 'Bo 暂停了工作： quota'],
])('"%s" is recognised in English and Chinese', (english, chinese) => {
  expect(reading('zh', english)).toMatch(/^Bo 已/);
  expect(reading('en', chinese)).toBe(reading('en', english));
});

test.each([
  [
    "Bo's machine is offline and cannot respond to this message.",
    'Bo 所在机器不在线，暂时无法回复这条消息。',
  ],
  ['Bo is paused and will not respond to this message.', 'Bo 已暂停工作，不会回复这条消息。'],
  [
    'Bo is recovering and cannot respond to this message yet.',
    'Bo 正在恢复中，暂时无法回复这条消息。',
  ],
  ['Bo is temporarily unable to respond to this message.', 'Bo 暂时无法回复这条消息。'],
  ['Bo changed the group chat name to “ <A> & $t(ok) ”.', 'Bo 将群聊名称改为“ <A> & $t(ok) ”。'],
  [' 已加入群聊。', '已加入群聊。'],
  [' Something new happened.\n', 'Something new happened.'],
])('in Chinese, "%s" reads "%s"', (text, chinese) => {
  expect(reading('zh', text)).toBe(chinese);
});

test('a notice with thousands of spaces does not block the app', () => {
  const spaces = ' '.repeat(5000);
  const text = `Bo paused work. Reason: a${spaces}暂停了工作:${spaces}b\nc`;
  expect(reading('en', text)).toBe(text);
});

test("a person's message is neither translated nor hidden, even if it reads like a notice", () => {
  const text = 'Bo updated the space settings. ';
  expect(isHiddenRoomSystemMessage(notice(text))).toBe(true);
  expect(isHiddenRoomSystemMessage({ kind: 'text', text })).toBe(false);
  const said = { kind: 'text', text: 'Bo left the Room.' };
  expect(formatRoomSystemMessage(said, i18n.getFixedT('zh'))).toBe(said.text);
});

test.each([
  ['2026-03-01T10:05:00.000', '2026-03-01T10:00', false],
  ['2026-03-01T10:05:00.001', '2026-03-01T10:00', true],
  ['2026-03-02T00:01', '2026-03-01T23:59', true],
  ['2026-03-01T10:00', undefined, true],
  ['never', undefined, false],
])('a message from %s after one from %s gets a time separator: %s', (at, previous, shown) => {
  expect(shouldShowRoomTimeSeparator(at, previous)).toBe(shown);
});

test.each([
  ['2026-01-01T09:05', '09:05'],
  ['2025-12-31T23:59', '昨天 23:59'],
  ['2026-02-03T14:00', '02/03 14:00'],
  ['2025-12-30T08:00', '2025/12/30 08:00'],
  ['never', ''],
])('on the first day of 2026, %s reads "%s"', (at, label) => {
  expect(formatMessageTime(Date.parse(at), { now: Date.parse('2026-01-01T12:00') })).toBe(label);
});

const picture = (attachmentId: string, fields = {}) =>
  ({ attachmentId, mediaKind: 'image', status: 'ready', ...fields }) as RoomMessageAttachment;
const member = { displayAlias: 'Now' } as RoomMember;
const by = (principalType: string, ownerUserId: string, fields = {}) =>
  ({
    text: 'Hi',
    attachments: [picture('a')],
    source: 'app',
    ...fields,
    author: { principalType, ownerUserId, displayName: 'Then' },
  }) as RoomMessage;

test.each([
  ['my own', by('human', 'me'), member, { own: true, canMention: false, sourceLabelKey: null }],
  [
    'sent for me',
    by('human', 'me', { source: 'cli' }),
    member,
    { own: true, sourceLabelKey: 'spaces_message_ai_sent' },
  ],
  [
    "my agent's",
    by('agent', 'me'),
    member,
    { own: false, canMention: true, name: 'Now', sourceLabelKey: 'spaces_message_ai_generated' },
  ],
  ["a former member's", by('human', 'bo'), undefined, { name: 'Then', canMention: false }],
  ['blank', by('human', 'bo', { text: ' ' }), member, { text: ' ', canCopy: false }],
  [
    'deleted',
    by('human', 'bo', { deletedAt: 'then' }),
    member,
    { text: '', attachments: [], canCopy: false, canMention: true },
  ],
])('the name, label and actions of a message that is %s', (_, message, author, facts) => {
  expect(describeRoomMessage(message, author, 'me')).toMatchObject(facts);
});

test("a message's gallery has no files and no expired pictures", () => {
  const gone = picture('gone', { expiresAt: '2020-01-01T00:00:00Z' });
  const all = [gone, picture('file', { mediaKind: 'file' }), picture('a'), picture('b')];
  expect(roomImageGallery(all, 'b')).toMatchObject({
    images: [{ key: 'a' }, { key: 'b' }],
    initialIndex: 1,
  });
  expect(roomImageGallery([gone], 'gone')).toBeNull();
});
