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
  ['finds it among what the host holds', [said, joined(3)], said],
  ['waits while the host holds nothing yet', [], null],
  ['waits while the host holds only the first messages', [said], null],
])('the message that stands for a room: %s', async (_, messages, found) => {
  vi.spyOn(desktopRoomDataPort, 'readMessages').mockResolvedValue({ messages, hasMore: false });
  const answer = resolveDesktopRoomListPreview('me', 'team', joined(3));
  await (found ? expect(answer).resolves.toBe(found) : expect(answer).rejects.toThrow());
});
