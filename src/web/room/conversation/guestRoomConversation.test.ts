import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NoAnswerError } from '@/model/failure/noAnswer';
import type { RoomMessage } from '@/model/room/room';
import { ApiError } from '@/service/http/apiError';
import { noteServiceTime, serviceTimeAtLeast } from '@/service/http/serviceClock';
import { scriptedSockets } from '@/sync/relay/connection/testing/scriptedSockets';
import type { GuestRoomClient, ScopedRoomBootstrap } from '@/web/room/guestRoomClient';
import { createGuestRoomConversation } from './guestRoomConversation';

vi.mock('@/service/http/serviceClock', { spy: true });

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
/** From here on, JavaScript numbers can't represent every sequence. */
const FIRST = 2n ** 53n;

const at = (index: number): string => String(FIRST + BigInt(index));
const message = (index: number, text = `No. ${index}`) =>
  ({ id: `m${index}`, roomId: 'r', sequence: at(index), kind: 'text', text }) as RoomMessage;
const inFuture = (ms: number) => new Date(Date.now() + ms).toISOString();

let messages: RoomMessage[];
let room: { name: string; expiresAt: string; guest: string };
let page: { hidden: boolean; changed(): void };
let sockets: ReturnType<typeof scriptedSockets<never>>;

const bootstrap = vi.fn<GuestRoomClient['bootstrap']>();
const newer = vi.fn<GuestRoomClient['newer']>();
const older = vi.fn<GuestRoomClient['older']>();
const send = vi.fn<GuestRoomClient['send']>();
const reportRead = vi.fn<GuestRoomClient['reportRead']>();
const onOtherGuest = vi.fn();
let signInElsewhere: () => void = () => {};
const opened: { stop(): void }[] = [];

const answer = (): ScopedRoomBootstrap =>
  ({
    room: { id: 'r', name: room.name },
    currentUser: { id: room.guest, name: 'Ann' },
    members: [],
    expiresAt: room.expiresAt,
    messages: messages.slice(-50),
    hasOlder: messages.length > 50,
  }) as unknown as ScopedRoomBootstrap;

beforeEach(() => {
  vi.useFakeTimers();
  vi.resetAllMocks();
  noteServiceTime(Date.now(), Date.now());
  messages = [message(1)];
  room = { name: 'Old', expiresAt: inFuture(8 * HOUR), guest: 'me' };
  page = { hidden: false, changed() {} };
  sockets = scriptedSockets();
  bootstrap.mockImplementation(async () => answer());
  newer.mockImplementation(async (after) =>
    messages.filter(({ sequence }) => BigInt(sequence) > BigInt(after)).slice(0, 50),
  );
  reportRead.mockResolvedValue();
});
afterEach(() => {
  for (const conversation of opened.splice(0)) conversation.stop();
  vi.useRealTimers();
});

async function open() {
  const conversation = createGuestRoomConversation({
    roomId: 'r',
    client: {
      bootstrap,
      newer,
      older,
      send,
      reportRead,
    } as Partial<GuestRoomClient> as GuestRoomClient,
    url: 'ws://service/events',
    openSocket: sockets.environment.openSocket,
    isHidden: () => page.hidden,
    onVisibility(listener) {
      page.changed = listener;
      return () => {
        page.changed = () => {};
      };
    },
    openFile: async () => {},
    onSignIn(listener) {
      signInElsewhere = listener;
      return () => {};
    },
    onOtherGuest,
  });
  opened.push(conversation);
  await conversation.start();
  await vi.advanceTimersByTimeAsync(0);
  const texts = () => conversation.getState().messages.map(({ text }) => text);
  return { ...conversation, texts };
}

const announce = (payload: object, event = 'room.message.created') => {
  sockets.latest.says({ event, payload });
  return vi.advanceTimersByTimeAsync(0);
};
const setHidden = (hidden: boolean) => {
  page.hidden = hidden;
  page.changed();
  return vi.advanceTimersByTimeAsync(0);
};
/** Other members write messages that send no event. */
const write = (count: number) => {
  for (let n = 0; n < count; n += 1) messages.push(message(messages.length + 1));
};
const inOrder = () => messages.map(({ text }) => text);

test.each([
  ['the connection broke', () => sockets.latest.fails(), () => vi.advanceTimersByTimeAsync(1500)],
  ['the page was hidden', () => setHidden(true), () => setHidden(false)],
  ['nobody noticed anything', () => {}, () => vi.advanceTimersByTimeAsync(45_000)],
  ['an event was lost', () => {}, () => announce({ message: messages.at(-1) })],
])(
  'after 120 missed messages, the list jumps to the newest page, or adds all of them if the guest reads older messages: %s',
  async (_, goAway, comeBack) => {
    const room = await open();
    const shown = new Set(['No. 1']);
    room.subscribe(() => shown.add(room.texts().at(-1) ?? ''));
    await goAway();
    write(120);
    await comeBack();
    expect([room.texts(), [...shown]]).toEqual([inOrder().slice(-50), ['No. 1', 'No. 121']]);
    expect(room.getState().hasOlder).toBe(true);
    expect(reportRead).toHaveBeenLastCalledWith(at(121));

    room.follow(false);
    await goAway();
    write(120);
    await comeBack();
    expect(room.texts()).toEqual(inOrder().slice(71));
  },
);

test('the shown messages have no gap, even if many were missed while older ones were loading', async () => {
  write(59);
  const room = await open();
  let answerOlder = () => {};
  older.mockImplementationOnce(async (before) => {
    const page = messages.filter(({ sequence }) => BigInt(sequence) < BigInt(before));
    await new Promise<void>((resolve) => (answerOlder = resolve));
    return { messages: page, hasMore: false };
  });
  const loading = room.loadOlder();
  write(50);
  await vi.advanceTimersByTimeAsync(45_000);
  expect(room.texts()).toEqual(inOrder().slice(10));

  write(120);
  await vi.advanceTimersByTimeAsync(45_000);
  answerOlder();
  await loading;
  await announce({ message: message(1, 'Changed') });
  expect(room.texts()).toEqual(inOrder().slice(-50));
  expect(room.getState()).toMatchObject({ hasOlder: true, loadingOlder: false });
});

test('messages after a gap are not reported as read until a catch-up has closed it', async () => {
  const room = await open();
  write(3);
  newer.mockRejectedValueOnce(new Error('offline'));
  await announce({ message: message(4) });
  expect(reportRead).toHaveBeenLastCalledWith(at(1));
  await vi.advanceTimersByTimeAsync(5000);
  expect(room.texts()).toEqual(inOrder());
  expect(reportRead).toHaveBeenLastCalledWith(at(4));
});

test.each(['event', 'answer'])(
  'a sent message is shown only once if its %s arrives first',
  async (first) => {
    const room = await open();
    const mine = message(2, 'mine');
    send.mockImplementation(async () => {
      messages.push(mine);
      if (first === 'event') await announce({ message: mine });
      return mine;
    });
    await room.sendMessage({
      clientMessageId: '',
      text: '',
      attachmentIds: [],
      mentionMembershipIds: [],
    });
    if (first === 'answer') await announce({ message: mine });
    expect(room.texts()).toEqual(['No. 1', 'mine']);
  },
);

test('a hidden page has no connection, and a broken one is replaced after 1500 ms', async () => {
  await open();
  sockets.latest.fails();
  await vi.advanceTimersByTimeAsync(1499);
  expect(sockets.sockets).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(sockets.sockets).toHaveLength(2);
  sockets.latest.fails();
  await setHidden(true);
  await vi.advanceTimersByTimeAsync(HOUR);
  expect(sockets.sockets).toHaveLength(2);
});

const refuse = (status: number) => new ApiError(status, '');
/** The access has ended if the service still refuses after this time. */
const CHECK_MS = 16_500;

test.each<[string, (room: Awaited<ReturnType<typeof open>>) => unknown]>([
  ['the browser was logged out', () => sockets.latest.closes(4401)],
  ['the member was removed', () => sockets.latest.closes(4403)],
  ['the access has expired', () => vi.advanceTimersByTimeAsync(8 * HOUR)],
  [
    'a send is refused',
    async (room) => {
      send.mockRejectedValue(refuse(401));
      bootstrap.mockRejectedValue(refuse(401));
      await expect(room.sendMessage({} as never)).rejects.toThrow();
      await vi.advanceTimersByTimeAsync(CHECK_MS);
    },
  ],
  [
    'a refresh is refused',
    async () => {
      bootstrap.mockRejectedValue(refuse(403));
      await announce({}, 'room.updated');
      await vi.advanceTimersByTimeAsync(CHECK_MS);
    },
  ],
  [
    'a catch-up is refused',
    () => {
      newer.mockRejectedValue(refuse(401));
      bootstrap.mockRejectedValue(refuse(401));
      return vi.advanceTimersByTimeAsync(45_000 + CHECK_MS);
    },
  ],
])('the access ends, and late answers restore nothing: %s', async (_, end) => {
  const room = await open();
  let answerLate = (_: ScopedRoomBootstrap) => {};
  bootstrap.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)));
  await announce({}, 'room.updated');
  await end(room);
  const ended = { phase: 'unavailable', access: null, messages: [] };
  expect(room.getState()).toMatchObject(ended);

  bootstrap.mockClear();
  newer.mockClear();
  answerLate(answer());
  await setHidden(false);
  await vi.advanceTimersByTimeAsync(HOUR);
  expect(room.getState()).toMatchObject(ended);
  expect([sockets.sockets.length, bootstrap.mock.calls, newer.mock.calls]).toEqual([1, [], []]);
});

test('a visible page notices at once that another guest has signed in, and sends nothing as that guest', async () => {
  const { getState, sendMessage } = await open();
  signInElsewhere();
  await vi.advanceTimersByTimeAsync(0);
  expect(getState().phase).toBe('live');

  room.guest = 'you';
  signInElsewhere();
  await expect(sendMessage({} as never)).rejects.toThrow();
  expect(send).not.toHaveBeenCalled();
  expect(onOtherGuest).toHaveBeenCalledOnce();
  expect(getState()).toMatchObject({ access: null, messages: [] });
});

test('if another guest signs in while the room is loading, the room opens as that guest', async () => {
  bootstrap.mockImplementationOnce(async () => {
    const outdated = answer();
    room.guest = 'you';
    signInElsewhere();
    return outdated;
  });
  const { getState } = await open();
  expect(getState()).toMatchObject({ phase: 'live', access: { currentUser: { id: 'you' } } });
});

test.each([
  ['the page is still hidden', true],
  ['the page is seen again', false],
])(
  'nothing is sent in the name of a guest who signed in from another tab: %s',
  async (_, isHidden) => {
    const { getState, sendMessage, checkGuest } = await open();
    send.mockResolvedValue(message(2));
    // No connection opens, so no event reveals the other guest.
    sockets.script.refusesToOpen = true;
    await setHidden(true);
    await sendMessage({} as never);
    room.guest = 'you';
    if (!isHidden) await setHidden(false);
    await expect(sendMessage({} as never)).rejects.toThrow();
    await expect(checkGuest()).rejects.toThrow();
    expect([send, onOtherGuest].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
    expect(getState()).toMatchObject({ phase: 'loading', access: null, messages: [] });
  },
);

test('an answer from before the page was hidden does not confirm the current guest', async () => {
  const { sendMessage } = await open();
  let answerLate = (_: ScopedRoomBootstrap) => {};
  bootstrap.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)));
  await announce({}, 'room.updated');
  const old = answer();
  sockets.script.refusesToOpen = true;
  await setHidden(true);
  room.guest = 'you';
  await setHidden(false);
  answerLate(old);
  await vi.advanceTimersByTimeAsync(0);
  await expect(sendMessage({} as never)).rejects.toThrow();
  expect(send).not.toHaveBeenCalled();
});

test('an answer from before the browser paused the page does not confirm the current guest', async () => {
  const { sendMessage } = await open();
  await setHidden(true);
  const before = answer();
  bootstrap.mockImplementationOnce(async () => {
    await vi.advanceTimersByTimeAsync(HOUR);
    room.guest = 'you';
    return before;
  });
  await expect(sendMessage({} as never)).rejects.toThrow(NoAnswerError);
  expect(send).not.toHaveBeenCalled();
});

test('a room that is refused for ten seconds stays open for the guest, who may be writing', async () => {
  const room = await open();
  bootstrap.mockRejectedValue(refuse(403));
  newer.mockRejectedValueOnce(refuse(401));
  write(1);
  await announce({}, 'room.updated');
  await vi.advanceTimersByTimeAsync(10_000);
  bootstrap.mockImplementation(async () => answer());
  await vi.advanceTimersByTimeAsync(HOUR);
  expect([room.getState().phase, room.texts()]).toEqual(['live', inOrder()]);
});

test('reading is reported once the page is visible, and again until the service has answered', async () => {
  page.hidden = true;
  await open();
  expect(reportRead).not.toHaveBeenCalled();
  reportRead.mockRejectedValueOnce(new Error('offline'));
  await setHidden(false);
  await vi.advanceTimersByTimeAsync(HOUR);
  expect(reportRead.mock.calls).toEqual([[at(1)], [at(1)]]);
});

test('an access of 30 days lasts that long, and a refresh can extend it', async () => {
  room.expiresAt = inFuture(30 * DAY);
  const { getState } = await open();
  await vi.advanceTimersByTimeAsync(DAY);
  expect(getState().phase).toBe('live');
  room.expiresAt = inFuture(30 * DAY);
  await announce({}, 'room.updated');
  page.hidden = true;
  vi.advanceTimersByTime(30 * DAY - 1);
  expect(getState().phase).toBe('live');
  await vi.advanceTimersByTimeAsync(1);
  expect(getState().phase).toBe('unavailable');
});

test.each([
  ['offline for a moment', new Error('Failed to fetch'), 1, 'live'],
  ['out of reach', new Error('Failed to fetch'), 2, 'failed'],
  ['down', refuse(503), 2, 'failed'],
  ['refused', refuse(401), 1, 'unavailable'],
])(
  'opening a room that is %s (%s, %i times) ends in the phase "%s"',
  async (_, error, times, phase) => {
    for (let time = 0; time < times; time += 1) bootstrap.mockRejectedValueOnce(error);
    const opening = open();
    await vi.advanceTimersByTimeAsync(1500);
    expect((await opening).getState().phase).toBe(phase);
  },
);

test.each(['2001-01-01T00:00:00Z', 'soon'])(
  'an access that expires at "%s" counts as ended',
  async (expiresAt) => {
    room.expiresAt = expiresAt;
    expect((await open()).getState().phase).toBe('unavailable');
    expect(sockets.sockets).toHaveLength(0);
  },
);

test.each([
  ['is set forward', () => vi.setSystemTime(Date.now() + DAY)],
  [
    "is ahead, and the browser hides the service's time",
    () => {
      vi.mocked(serviceTimeAtLeast).mockReturnValue(Number.NEGATIVE_INFINITY);
      room.expiresAt = inFuture(-HOUR);
    },
  ],
])("if the device's clock %s, the access lasts until the service refuses it", async (_, happen) => {
  const { getState } = await open();
  happen();
  await announce({}, 'room.updated');
  await vi.advanceTimersByTimeAsync(HOUR);
  expect(getState().phase).toBe('live');
  newer.mockRejectedValue(refuse(401));
  bootstrap.mockRejectedValue(refuse(401));
  await vi.advanceTimersByTimeAsync(45_000 + CHECK_MS);
  expect(getState().phase).toBe('unavailable');
});

test('if two refreshes run, the answer to the newer one is shown, even if it arrives first', async () => {
  const { getState } = await open();
  let answerFirst = (_: ScopedRoomBootstrap) => {};
  bootstrap.mockReturnValueOnce(new Promise((resolve) => (answerFirst = resolve)));
  await announce({}, 'room.updated');
  const old = answer();
  room.name = 'New';
  await announce({}, 'room.updated');
  answerFirst(old);
  await vi.advanceTimersByTimeAsync(0);
  expect(getState().access?.room.name).toBe('New');
});
