import { expect, test, vi } from 'vitest';
import { desktopRoomDataPort } from '@/desktop/rooms/desktopRoomDataPort';
import type { RoomMessage } from '@/model/room/room';
import { resolveDesktopRoomListPreview } from './resolveDesktopRoomListPreview';

const joined = (sequence: number) =>
  ({
    sequence: `${sequence}`,
    kind: 'system',
    text: '',
    attachments: [],
  }) as unknown as RoomMessage;
const said = { ...joined(2), kind: 'text', text: 'Hi' } as RoomMessage;

test.each([
  ['is found among the host’s messages', [said, joined(3)], said],
  ['is unknown while the host has no messages', [], null],
  ['is unknown while the host has only the first messages', [said], null],
])('the preview message of a room %s', async (_, messages, found) => {
  vi.spyOn(desktopRoomDataPort, 'readMessages').mockResolvedValue({ messages, hasMore: false });
  const answer = resolveDesktopRoomListPreview('me', 'team', joined(3));
  await (found ? expect(answer).resolves.toBe(found) : expect(answer).rejects.toThrow());
});
