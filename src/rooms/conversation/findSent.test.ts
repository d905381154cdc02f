import { expect, test, vi } from 'vitest';
import type { RoomMessage } from '@/model/room/room';
import { searchSent } from './findSent';
import type { ListNewer } from './roomTail';

const says = (sequence: number, ownerUserId: string) =>
  ({
    id: `m${sequence}`,
    sequence: `${sequence}`,
    text: 'Hi',
    attachments: [],
    author: { principalType: 'human', ownerUserId },
  }) as unknown as RoomMessage;

test("one's own message is found behind what others have said since, and the search has an end", async () => {
  const room = [says(8, 'me'), ...[9, 10, 11].map((at) => says(at, 'Ben')), says(12, 'me')];
  const listNewer = vi.fn<ListNewer>(async (after) => {
    const newer = room.filter(({ sequence }) => Number(sequence) > Number(after));
    return { messages: newer.slice(0, 2), hasMore: true };
  });
  const trace = { clientMessageId: 'c', text: 'Hi', attachmentIds: [], after: '8' };
  expect((await searchSent(listNewer, trace, 'me'))?.sequence).toBe('12');
  expect(await searchSent(listNewer, { ...trace, text: 'Ho' }, 'me')).toBeUndefined();
  expect(listNewer.mock.lastCall).toEqual(['12']);
});
