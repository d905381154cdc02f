import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { i18n } from '@/i18n/setup';
import type { RoomMessage } from '@/model/room/room';
import { createRoomNews, describeRoomNews } from './roomNews';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function message(sequence: number, fields: object = {}): RoomMessage {
  const author = { displayName: 'Ben', principalType: 'human' };
  const said = { text: `**No.** ${sequence}`, attachments: [], kind: 'text', author };
  return { id: `m${sequence}`, sequence: `${sequence}`, ...said, ...fields } as never;
}
const range = (from: number, through: number) =>
  Array.from({ length: through - from + 1 }, (_, index) => message(from + index));

function listen() {
  const heard: string[] = [];
  const news = createRoomNews({
    isOwn: ({ text }) => text === 'Mine',
    announce: (added) => heard.push(describeRoomNews(added, () => undefined, i18n.getFixedT('en'))),
  });
  return {
    heard,
    stop: news.stop,
    /** Shows a list for a while, and returns what was announced. */
    show(messages: RoomMessage[], isWatched = true): string[] {
      news.update(messages, isWatched);
      vi.advanceTimersByTime(15_000);
      return heard.splice(0);
    },
    update: news.update,
  };
}

it('only new messages at the end of a visible list are announced, each once, but no deleted or own ones', () => {
  const { show } = listen();
  expect(show(range(8, 9), false), 'the stored messages').toEqual([]);
  expect(show(range(8, 10)), 'messages that were missing when the list became visible').toEqual([]);
  expect(show(range(8, 11))).toEqual(['Ben: No. 11']);
  expect(show(range(1, 11)), 'an older page').toEqual([]);

  const mine = message(13, { text: 'Mine' });
  expect(show([...range(1, 11), mine])).toEqual([]);
  expect(show([...range(1, 12), mine]), 'a missing message above it').toEqual(['Ben: No. 12']);
  const gone = message(14, { deletedAt: 'now' });
  expect(show([...range(1, 12), mine, gone])).toEqual([]);
  expect(show(range(1, 15), false), 'out of sight').toEqual([]);
  expect(show(range(1, 15))).toEqual([]);
});

it('the first message in an empty room is announced', () => {
  const { show } = listen();
  show([]);
  expect(show([message(1, { kind: 'system', text: 'Ben joined the Room.' })])).toEqual([
    'Ben joined the group chat.',
  ]);
});

it('messages that arrive together are announced together, and many are only counted', () => {
  const { update, show, stop } = listen();
  update(range(1, 1), true);
  update(range(1, 2), true);
  vi.advanceTimersByTime(900);
  expect(show(range(1, 3))).toEqual(['Ben: No. 2\nBen: No. 3']);
  expect(show(range(1, 60))).toEqual(['57 new messages']);
  update(range(1, 61), true);
  stop();
  expect(show(range(1, 61))).toEqual([]);
});

it('in a busy room there is a pause between announcements, so that each can be heard to its end', () => {
  const { heard, update } = listen();
  update([], true);
  for (let count = 1; count <= 600; count++) {
    update(range(1, count), true);
    vi.advanceTimersByTime(50);
  }
  expect(heard).toEqual(['20 new messages', '200 new messages', '200 new messages']);
});

it('a message that is changed or deleted before its announcement is announced as it is now', () => {
  const { show, update } = listen();
  update(range(1, 1), true);
  update(range(1, 3), true);
  const changed = message(2, { text: 'Better' });
  expect(show([message(1), changed, message(3, { deletedAt: 'now' })])).toEqual(['Ben: Better']);
});
