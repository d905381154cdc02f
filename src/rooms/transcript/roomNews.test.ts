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
    tell: (told) => heard.push(describeRoomNews(told, () => undefined, i18n.getFixedT('en'))),
  });
  return {
    heard,
    stop: news.stop,
    /** What is said of a list that stays for a while. */
    show(messages: RoomMessage[], isWatched = true): string[] {
      news.take(messages, isWatched);
      vi.advanceTimersByTime(15_000);
      return heard.splice(0);
    },
    take: news.take,
  };
}

it('only what comes below a list on show is news, once and without what is deleted or own', () => {
  const { show } = listen();
  expect(show(range(8, 9), false), 'the stored copy').toEqual([]);
  expect(show(range(8, 10)), 'what it lacked').toEqual([]);
  expect(show(range(8, 11))).toEqual(['Ben: No. 11']);
  expect(show(range(1, 11)), 'an older page').toEqual([]);

  const mine = message(13, { text: 'Mine' });
  expect(show([...range(1, 11), mine])).toEqual([]);
  expect(show([...range(1, 12), mine]), 'what was missing above it').toEqual(['Ben: No. 12']);
  const gone = message(14, { deletedAt: 'now' });
  expect(show([...range(1, 12), mine, gone])).toEqual([]);
  expect(show(range(1, 15), false), 'out of sight').toEqual([]);
  expect(show(range(1, 15))).toEqual([]);
});

it('the first words in an empty room are news', () => {
  const { show } = listen();
  show([]);
  expect(show([message(1, { kind: 'system', text: 'Ben joined the Room.' })])).toEqual([
    'Ben joined the group chat.',
  ]);
});

it('what comes together is told of together, and many are counted', () => {
  const { take, show, stop } = listen();
  take(range(1, 1), true);
  take(range(1, 2), true);
  vi.advanceTimersByTime(900);
  expect(show(range(1, 3))).toEqual(['Ben: No. 2\nBen: No. 3']);
  expect(show(range(1, 60))).toEqual(['57 new messages']);
  take(range(1, 61), true);
  stop();
  expect(show(range(1, 61))).toEqual([]);
});

it('a lively room is told of now and then, so that each announcement can be heard out', () => {
  const { heard, take } = listen();
  take([], true);
  for (let count = 1; count <= 600; count++) {
    take(range(1, count), true);
    vi.advanceTimersByTime(50);
  }
  expect(heard).toEqual(['20 new messages', '200 new messages', '200 new messages']);
});

it('what is changed or deleted before it is told of is told as it reads now', () => {
  const { show, take } = listen();
  take(range(1, 1), true);
  take(range(1, 3), true);
  const changed = message(2, { text: 'Better' });
  expect(show([message(1), changed, message(3, { deletedAt: 'now' })])).toEqual(['Ben: Better']);
});
