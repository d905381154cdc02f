import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  buildDesktopSessionNotification,
  startDesktopNotifications,
} from '@/desktop/notifications/desktopNotifications';
import { isDesktopNotificationNavigationRoute } from '@/desktop/notifications/notificationRoutes';
import type { RoomMember, RoomNotificationPreferences } from '@/model/room/room';
import { publishRoomRelayEvent } from '@/model/room/roomEvents';
import type { Session } from '@/model/session/session';
import { setRoomListSnapshot } from '@/model/stores/roomListSnapshot';
import { isAppSeen } from '@/platform/appState/seen';
import { useAuthStore } from '@/service/sign-in/authStore';
import type { MutingClient } from './muting';

vi.mock('@/platform/appState/seen', () => ({ isAppSeen: vi.fn() }));

const member = (displayAlias: string, ownerUserId: string) =>
  ({ displayAlias, ownerUserId }) as RoomMember;
const MEMBERS = [
  member('林晓', 'me'),
  member('Builder', 'me'),
  member('林晓东', 'maya'),
  member('Builder Bob', 'maya'),
];

const show = vi.fn(async () => {});
const getRoom = vi.fn<(roomId: string) => Promise<unknown>>();
const client = { getRoom, listMembers: async () => MEMBERS } as unknown as MutingClient;
let end: () => void;

/** What the service answers, and what this computer has stored of the room. */
const answers = (settings: Partial<RoomNotificationPreferences>) =>
  getRoom.mockResolvedValue({ room: settings });
const stores = (roomDetail: Partial<RoomNotificationPreferences>) =>
  setRoomListSnapshot('me', { rooms: [{ id: 'r1', roomDetail }], pendingRequests: [] } as never);

beforeEach(() => {
  vi.useFakeTimers();
  show.mockClear();
  getRoom.mockReset();
  answers({});
  stores({});
  vi.mocked(isAppSeen).mockReturnValue(false);
  vi.stubGlobal('vantorelDesktop', { control: { notifications: { show } } });
  useAuthStore.setState({ user: { id: 'me', name: '林夏' } as never });
  end = startDesktopNotifications('me', client, () => 'en-GB');
});

afterEach(() => {
  end();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const withAttention = (attentionCount: number, lastAttentionId?: string, status = 'active') =>
  ({ id: 's1', attentionCount, lastAttentionId, status }) as Session;
const readUpTo = (session: Session, lastReadAttentionCount: number, lastReadAttentionId: string) =>
  ({ ...session, userState: { lastReadAttentionCount, lastReadAttentionId } }) as Session;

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
  [
    'what another device has read',
    withAttention(2, 'a'),
    readUpTo(withAttention(3, 'b'), 3, 'b'),
    undefined,
  ],
  [
    'more than another device has read',
    withAttention(2, 'a'),
    readUpTo(withAttention(3, 'b'), 3, 'a'),
    'agent.attention',
  ],
  ['a session seen for the first time', undefined, withAttention(3, 'b'), undefined],
  [
    'a session that only a colleague may answer',
    withAttention(2, 'a'),
    { ...withAttention(3, 'b'), canManage: false },
    undefined,
  ],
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

/** Returns whether the message is announced within `ms`. */
async function isAnnounced(text: string, ms = 0): Promise<boolean> {
  show.mockClear();
  publishMessage(text);
  await vi.advanceTimersByTimeAsync(ms);
  return show.mock.calls.length > 0;
}

test("messages of others are announced, but not the person's own and no notices", async () => {
  publishMessage('hello', 'me');
  publishMessage('joined', 'maya', 'system');
  publishMessage('hello');
  await vi.advanceTimersByTimeAsync(0);
  expect(show.mock.calls).toEqual([
    [expect.objectContaining({ title: 'New group message', target: { kind: 'room', id: 'r1' } })],
  ]);
});

const MUTED = { muteRegularNotifications: true };

test('a mute setting that was changed on another device counts within a minute, with one request a minute', async () => {
  answers(MUTED);
  expect(await isAnnounced('hello')).toBe(false);
  answers({});
  expect(await isAnnounced('hello', 59_000)).toBe(false);
  expect(getRoom).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await isAnnounced('hello')).toBe(true);
});

test.each([
  ['lost', () => new Promise(() => {}), 5000],
  ['refused', () => Promise.reject(new Error('403')), 0],
])('if the answer is %s, the last known setting counts', async (_, answer, ms) => {
  getRoom.mockImplementation(answer);
  expect(await isAnnounced('hello', ms)).toBe(true);
  stores(MUTED);
  expect(await isAnnounced('hello', ms)).toBe(false);
});

test('an answer that comes too late for its message counts for the next one', async () => {
  getRoom.mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 5500));
    return { room: MUTED };
  });
  expect(await isAnnounced('hello', 4900)).toBe(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(show).toHaveBeenCalledTimes(1);
  expect(await isAnnounced('hello')).toBe(false);
});

test('nothing is announced to the next account, and nothing is asked while the person sees the window', async () => {
  vi.mocked(isAppSeen).mockReturnValue(true);
  await isAnnounced('hello');
  expect(getRoom).not.toHaveBeenCalled();
  vi.mocked(isAppSeen).mockReturnValue(false);
  const announced = isAnnounced('hello');
  useAuthStore.setState({ user: { id: 'maya' } as never });
  expect(await announced).toBe(false);
});

test.each([
  ['@林晓 看一下', true],
  ['@林晓东 看一下', false],
  ['@Builder, please', true],
  ['@Builder Bob, please', false],
  ['@Builder Bob and @林晓', true],
  ['a@b.c', false],
])('"%s" mentions the person or one of their agents: %s', async (text, isMention) => {
  answers(MUTED);
  expect(await isAnnounced(text)).toBe(isMention);
  end();
  end = startDesktopNotifications('me', client, () => 'en');
  answers({ muteMentionNotifications: true });
  expect(await isAnnounced(text)).toBe(!isMention);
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
