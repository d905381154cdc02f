import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  buildDesktopSessionNotification,
  startDesktopNotifications,
} from '@/desktop/notifications/desktopNotifications';
import { isDesktopNotificationNavigationRoute } from '@/desktop/notifications/notificationRoutes';
import { publishRoomRelayEvent } from '@/model/room/roomEvents';
import type { Session } from '@/model/session/session';
import { setRoomListSnapshot } from '@/model/stores/roomListSnapshot';
import { useAuthStore } from '@/service/sign-in/authStore';

const show = vi.fn(async () => {});
let end: () => void;

beforeEach(() => {
  show.mockClear();
  vi.stubGlobal('vantorelDesktop', { control: { notifications: { show } } });
  useAuthStore.setState({ user: { id: 'me', name: '林夏' } as never });
  end = startDesktopNotifications(() => 'en-GB');
});

afterEach(() => {
  end();
  vi.unstubAllGlobals();
});

const withAttention = (attentionCount: number, lastAttentionId?: string, status = 'active') =>
  ({ id: 's1', attentionCount, lastAttentionId, status }) as Session;

test.each([
  [
    'a higher count with a new reason',
    withAttention(2, 'a'),
    withAttention(3, 'b'),
    'agent.attention',
  ],
  ['a higher count without a reason', withAttention(2, 'a'), withAttention(3), 'agent.attention'],
  ['the end of a task', withAttention(0), withAttention(1, 'b', 'completed'), 'session.completed'],
  ['a higher count with the same reason', withAttention(2, 'a'), withAttention(3, 'a'), undefined],
  [
    'the same count with a new reason',
    withAttention(2, 'a'),
    withAttention(2, 'b', 'completed'),
    undefined,
  ],
  ['a session seen for the first time', undefined, withAttention(3, 'b'), undefined],
])('notification for %s', (_, previous, session, kind) => {
  expect(buildDesktopSessionNotification({ previous, session })?.kind).toBe(kind);
});

const publishMessage = (text: string, ownerUserId = 'maya', kind = 'message') =>
  publishRoomRelayEvent({
    event: 'room.message.created',
    payload: {
      event: 'room.message.created',
      roomId: 'r1',
      message: {
        id: 'm1',
        roomId: 'r1',
        sequence: '4',
        kind,
        text,
        author: { membershipId: 'x', principalType: 'human', ownerUserId, displayName: 'M' },
        createdAt: '2026-01-01T00:00:00.000Z',
      },
    },
  });

test("messages of others are announced, but not the person's own, notices, or messages in a muted room", () => {
  publishMessage('hello');
  expect(show.mock.calls).toEqual([
    [expect.objectContaining({ title: 'New group message', target: { kind: 'room', id: 'r1' } })],
  ]);
  publishMessage('hello', 'me');
  publishMessage('joined', 'maya', 'system');
  const roomDetail = { muteRegularNotifications: true };
  setRoomListSnapshot('me', { rooms: [{ id: 'r1', roomDetail }], pendingRequests: [] } as never);
  publishMessage('hello again');
  expect(show).toHaveBeenCalledTimes(1);
  publishMessage('@林夏 看一下');
  expect(show).toHaveBeenCalledTimes(2);
});

test.each([
  ['/chat/abc', true],
  ['/room-workspace?roomId=r.1', true],
  ['/chat/a/b', false],
  ['/chat/', false],
  ['/room-workspace?roomId=r1&token=x', false],
  [`/agents/${'a'.repeat(257)}`, false],
  ['https://else.where/chat/abc', false],
])('a notification may open %s: %s', (route, may) => {
  expect(isDesktopNotificationNavigationRoute(route)).toBe(may);
});
