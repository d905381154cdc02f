import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { markListsOutdated, noteListAnswer } from '@/model/account/listAnswers';
import type { RoomSummary } from '@/model/room/room';
import { setRoomListSnapshot } from '@/model/stores/roomListSnapshot';
import { isListedWithoutAgents } from './listedRoom';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const counted = (agentCount: number) =>
  [{ id: 'r', humanCount: 2, agentCount }] as unknown as RoomSummary[];

test.each<[boolean, string, RoomSummary[], () => unknown]>([
  [true, 'the service has just sent', counted(0), () => {}],
  [false, 'names an agent', counted(1), () => {}],
  [false, 'lacks the room', [], () => {}],
  [false, 'is a minute old', counted(0), () => vi.advanceTimersByTime(60_000)],
  [false, 'may have missed changes', counted(0), markListsOutdated],
])('a room is known to have no agents: %s, if the list %s', (isKnown, _, rooms, pass) => {
  setRoomListSnapshot('me', { rooms, pendingRequests: [] });
  noteListAnswer('rooms', 'answered');
  pass();
  expect(isListedWithoutAgents('me', 'r')).toBe(isKnown);
});
