import { createStore } from 'zustand/vanilla';
import { delay } from '@/model/async/delay';
import { keepingHeld, type ReadList } from '@/model/read/answers';
import type { Room, RoomMessage, RoomSequence, RoomSummary } from '@/model/room/room';
import {
  publishRoomLocalRead,
  type RoomBusEvent,
  type subscribeRoomEvents,
} from '@/model/room/roomEvents';
import { isBelowFloor } from '@/model/room/roomFloor';
import { roomMembership } from '@/model/room/roomMembership';
import {
  ABOVE_ANY_ROOM,
  decrementRoomSequence,
  incrementRoomSequence,
  isAfterRoomSequence as isAfter,
  maxRoomSequence,
  mergeRoomMessages,
} from '@/model/room/roomSequence';
import {
  isFarBehind,
  NEWEST_PATIENCE_MS,
  type RoomWindow,
  withNewestPage,
} from '@/model/room/roomWindow';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { orHeld } from '@/model/value/deepEqual';
import { followListedRoom, type ListedRoom } from '@/rooms/listedRoom';
import {
  contextOf,
  dropForbiddenRoom,
  type RoomContext,
  storeFetchedRoom,
} from '@/rooms/storedRoom';
import {
  isRoomAccountForbidden,
  isRoomAccountNotFound,
  type roomAccountClient,
} from '@/sync/account/clients/roomAccountClient';
import { RetryTimer } from '@/sync/engine/retryTimer';
import { replicaLoop } from '@/sync/replica/replicaLoop';
import { fetchMissingMessages } from '@/sync/replica/rooms/roomHistory';
import { findSent } from './findSent';
import {
  EMPTY_ROOM_CONVERSATION,
  type RoomConversation,
  type RoomConversationState,
} from './roomConversationState';
import { createRoomReadReport } from './roomReadReport';
import {
  type ConversationStore,
  ROOM_PAGE_SIZE,
  type Stretch,
  storedConversation,
} from './storedConversation';

export interface RoomConversationPorts {
  accountId: string;
  roomId: string;
  client: Pick<
    typeof roomAccountClient,
    'getRoom' | 'listMembers' | 'listMessages' | 'sendMessage' | 'updateReadState'
  >;
  /** Refuses every call once the account has left. */
  store: ConversationStore;
  listed: ListedRoom;
  isSignedIn(): boolean;
  subscribeEvents: typeof subscribeRoomEvents;
  /** Calls back when the device goes from offline to online; gives the end of that. */
  onNetworkReturn(listener: () => void): () => void;
  /** Calls back now and then while the service can be reached; gives the end of that. */
  everyLook(look: () => void): () => void;
}

const limit = ROOM_PAGE_SIZE;
const GAP_RETRY_MS = 5000;

async function fetchRoomContext({ client, roomId }: RoomConversationPorts): Promise<RoomContext> {
  const [answer, members] = await Promise.all([
    client.getRoom(roomId),
    client.listMembers(roomId).catch((error) => {
      if (isRoomAccountForbidden(error)) return [];
      throw error;
    }),
  ]);
  return { ...answer, members };
}

/**
 * The phone's conversation of a room: the stored copy at once, then whatever the service adds.
 *
 *     older pages ◀── [ oldest ……… tail ] ──▶ catch-up      (beyond a gap: one's own message)
 *
 * The newest page is asked for at once: it waits for neither the store nor the list of rooms, and
 * where the phone has not heard of the room lately, the stored copy waits a moment for it.
 *
 * Up to the tail nothing is missing. Only a page or the very next sequence moves it; anything else
 * that is heard of asks for a catch-up. One of more than a page begins with the newest, unless the
 * person reads older messages, and what it has left out is fetched behind the list. One pass runs at
 * a time, what is asked for meanwhile gets another, and what has failed stays owed until it succeeds.
 */
export function createRoomConversation(ports: RoomConversationPorts): RoomConversation {
  const { accountId, roomId, client, store, listed } = ports;
  const stored = storedConversation(store, accountId, roomId);
  const shown = createStore<RoomConversationState>(() => EMPTY_ROOM_CONVERSATION);
  const owed = { stored: true, context: true, messages: true };
  /** Null until a window or the newest page says where it is. */
  let tail: RoomSequence | null = null;
  /** The newest message that is known to lie beyond the tail and its successor. */
  let heardOf: RoomSequence | null = null;
  /** Below the newest page, messages may be missing that the person has not seen. */
  let hasGapBelow = false;
  /** The newest page, which the store may have refused to stand for. */
  let newestPage: RoomWindow | null = null;
  let hasFetchedRoom = false;
  /** A room that is not stored yet takes no messages. */
  let isStored = false;
  let contextStep: Promise<unknown> = Promise.resolve();
  let isActive = false;
  /** The list keeps what it shows. */
  let isReadingOlder = false;
  let stop: (() => void) | null = null;

  const isCurrent = () => stop !== null && ports.isSignedIn();
  const isOpen = () => isCurrent() && shown.getState().state !== 'forbidden';
  const floor = () => shown.getState().room?.historyFromSequence ?? '1';
  const oldest = () => shown.getState().messages[0]?.sequence;

  const retry = new RetryTimer(() => void loop.request());
  const loop = replicaLoop({ pass, onFailure: () => {} });
  const gaps = replicaLoop({
    pass: closeGaps,
    onFailure: () => gaps.requestLater(GAP_RETRY_MS, undefined),
  });
  const readReport = createRoomReadReport({
    send: (sequence) => client.updateReadState(roomId, sequence),
    onSeen: (sequence) => publishRoomLocalRead(roomId, sequence),
  });

  function reportRead(): void {
    const seen = shown.getState();
    const isWhole =
      seen.state === 'ready' &&
      !heardOf &&
      !hasGapBelow &&
      tail !== null &&
      !isAfter(seen.messages.at(-1)?.sequence ?? '0', tail);
    if (isActive && isWhole && isOpen()) readReport.see(seen);
  }

  /** Every change passes here, so deleted history never stays or returns. */
  function show(change: Partial<RoomConversationState>): void {
    if (shown.getState().state === 'forbidden') return;
    const next = { ...shown.getState(), ...change };
    if (newestPage && next.room) next.state = 'ready';
    const from = next.room?.historyFromSequence ?? '1';
    const first = next.messages[0]?.sequence;
    if (first && !isAfter(first, from)) next.hasOlder = false;
    if (first && isAfter(from, first)) {
      next.messages = next.messages.filter(({ sequence }) => !isAfter(from, sequence));
    }
    shown.setState(next);
    reportRead();
  }

  const merged = (incoming: readonly RoomMessage[]) =>
    mergeRoomMessages(shown.getState().messages, incoming);

  function withTail(room: Room): Room {
    return tail && isAfter(tail, room.lastSequence) ? { ...room, lastSequence: tail } : room;
  }

  function showContext({ room, membershipId, members }: RoomContext): void {
    const held = shown.getState();
    const through = room.historyThroughSequence;
    // Should the person be let in again, a catch-up brings back what is cut here.
    if (through && tail && isAfter(tail, through)) tail = through;
    const messages = held.messages.filter(
      ({ sequence }) => !through || !isAfter(sequence, through),
    );
    const known = keepingHeld(members, held.members);
    show({
      membership: roomMembership({ room, membershipId, members: known, userId: accountId }),
      room: orHeld(held.room, withTail(room)),
      members: orHeld(held.members, known),
      ...(messages.length < held.messages.length && { messages }),
    });
  }

  /** The window does not pass a message that could not be read, so the replica asks for it again. */
  async function savePage(messages: ReadList<RoomMessage>, stretch: Stretch): Promise<void> {
    if (!isStored) await contextStep;
    await stored.save(messages, messages.dropped ? null : stretch);
  }

  /** For messages that are all there is between `after` and the last of them. */
  function append(after: RoomSequence, messages: ReadList<RoomMessage>): Promise<void> {
    const through = messages.at(-1)?.sequence ?? after;
    const from = maxRoomSequence(incrementRoomSequence(after), floor());
    tail = maxRoomSequence(tail ?? '0', through);
    const { room } = shown.getState();
    show({ messages: merged(messages), room: room && withTail(room) });
    return isAfter(from, through)
      ? stored.save(messages, null)
      : savePage(messages, { from, through, hasOlder: isAfter(from, floor()) });
  }

  async function showStored(): Promise<void> {
    const opening = await stored.readNewest().catch(() => null);
    if (!opening) return;
    isStored = true;
    const { messages, hasOlder } = opening;
    // The service may have been faster, and has told more.
    if (!newestPage) {
      tail = opening.tail;
      hasGapBelow = opening.hasGap;
      shown.setState({ messages: merged(messages), hasOlder });
    }
    showContext({ ...opening, members: [] });
    void showStoredMembers(opening);
    if (listed.isCurrent() && !isFarFromNewest()) return showWhatIsHeld();
    void delay(NEWEST_PATIENCE_MS).then(showWhatIsHeld);
  }

  /** They wait for every write that is due, and no message waits for them. */
  async function showStoredMembers(context: Omit<RoomContext, 'members'>): Promise<void> {
    const members = await stored.readMembers().catch(() => []);
    if (isOpen() && !hasFetchedRoom) showContext({ ...context, members });
  }

  function showWhatIsHeld(): void {
    const { state, messages, room } = shown.getState();
    if (!isOpen() || state !== 'loading' || !room) return;
    // A room whose messages have yet to come is not one without any.
    const hasHistory = !isBelowFloor(room, room.lastSequence);
    if (messages.length > 0 || tail !== null || !hasHistory) show({ state: 'ready' });
  }

  async function refreshContext(): Promise<void> {
    const context = await fetchRoomContext(ports);
    showContext(context);
    const onlyIfStored = hasFetchedRoom || !isOpen();
    hasFetchedRoom = true;
    await storeFetchedRoom(store, accountId, context, { onlyIfStored }).catch(() => {});
    isStored = true;
  }

  /** Of those that the person may see, as far as is known. */
  function lastSequence(room: Pick<Room, 'lastSequence'>): RoomSequence {
    const last = maxRoomSequence(room.lastSequence, heardOf ?? '0');
    const through = shown.getState().room?.historyThroughSequence;
    return through && isAfter(last, through) ? through : last;
  }

  function isFarFromNewest(): boolean {
    const { room } = shown.getState();
    return !!room && tail !== null && isFarBehind(tail, lastSequence(room), limit);
  }

  /** Gives whether there is more to fetch. */
  async function fetchNewestPage(): Promise<boolean> {
    const { room } = shown.getState();
    const known = room ? lastSequence(room) : '0';
    const before = maxRoomSequence(incrementRoomSequence(known), ABOVE_ANY_ROOM);
    const { messages, hasMore } = await client.listMessages(roomId, { before, limit });
    const from = messages[0]?.sequence ?? incrementRoomSequence(known);
    const through = messages.at(-1)?.sequence ?? known;
    const held = tail === null ? [] : shown.getState().messages;
    // What has come while the page was on its way stays.
    const newest = merged(messages).filter(({ sequence }) => !isAfter(from, sequence));
    const list = withNewestPage(held, newest, isReadingOlder);
    if (list) {
      const isContinuing = tail !== null && !isAfter(from, incrementRoomSequence(tail));
      if (!isContinuing) hasGapBelow = hasMore;
      tail = maxRoomSequence(tail ?? '0', through);
      newestPage = {
        ...{ accountId, roomId, hasOlder: hasMore, serverLastSequence: through },
        ...{ windowStartSequence: from, windowEndSequence: through },
      };
      const isLonger = list[0] && isAfter(from, list[0].sequence);
      const now = shown.getState();
      const hasOlder = isLonger ? now.hasOlder : hasMore;
      show({ messages: list, hasOlder, room: now.room && withTail(now.room) });
    }
    await savePage(messages, { from, through, hasOlder: hasMore });
    return !list || (heardOf !== null && isAfter(heardOf, through));
  }

  /**
   * Gives whether there is more to fetch. With `isLast`, only a page that leads to the newest message
   * is taken.
   */
  async function fetchNextPage(isLast: boolean): Promise<boolean> {
    const after = tail ?? '0';
    const { messages, hasMore } = await client.listMessages(roomId, { after, limit });
    const end = messages.at(-1)?.sequence ?? after;
    if (!isAfter(end, after)) return false;
    if (!hasMore || !isLast) await append(after, messages);
    return hasMore;
  }

  async function fetchMessages(): Promise<void> {
    let hasMore = true;
    let isFar = tail === null || isFarFromNewest();
    // Once, since what was announced may not be there.
    let hasNewest = false;
    while (hasMore && isOpen()) {
      const mayJump = !hasNewest && !isReadingOlder;
      if (tail === null || (isFar && mayJump)) {
        hasNewest = true;
        hasMore = await fetchNewestPage();
      } else {
        hasMore = await fetchNextPage(mayJump);
        isFar = hasMore;
      }
    }
    // What was announced meanwhile may lie beyond the last answer.
    if (!owed.messages) heardOf = null;
  }

  /** Behind the list, which nothing of this moves. */
  async function closeGaps(): Promise<void> {
    const history = { accountId, api: client, store, isWanted: isOpen };
    await fetchMissingMessages(history, roomId, { onlyGaps: true, held: newestPage });
    if (!isOpen()) return;
    hasGapBelow = false;
    reportRead();
  }

  /** Gives whether the failure says that the room is not there for this person. */
  async function isLost(error: unknown): Promise<boolean> {
    const isForbidden = isRoomAccountForbidden(error);
    if (!isForbidden && !isRoomAccountNotFound(error)) return false;
    if (isForbidden) await dropForbiddenRoom(store, accountId, roomId);
    shown.setState({ ...EMPTY_ROOM_CONVERSATION, state: 'forbidden' });
    return true;
  }

  /** Runs a step if it is owed. False when it has failed. */
  async function settle(step: keyof typeof owed, run: () => Promise<void>): Promise<boolean> {
    if (!owed[step] || !isOpen()) return true;
    owed[step] = false;
    try {
      await run();
      return true;
    } catch (error) {
      owed[step] = true;
      await isLost(error);
      return false;
    }
  }

  async function pass(): Promise<void> {
    const newest = settle('messages', fetchMessages);
    const held = settle('stored', showStored);
    const context = held.then(() => settle('context', refreshContext));
    contextStep = context;
    if (!(await newest)) void held.then(showWhatIsHeld);
    const hasContext = await context;
    const { room } = shown.getState();
    if (room && isBehind(room)) owed.messages = true;
    const hasMessages = (await newest) && (await settle('messages', fetchMessages));
    if (!isOpen()) return;
    if (hasGapBelow) void gaps.request();
    reportRead();
    if (hasContext && hasMessages) {
      readReport.hurry();
      return retry.reset();
    }
    showWhatIsHeld();
    if (shown.getState().state === 'loading') show({ state: 'failed' });
    retry.schedule();
  }

  function ask(...steps: (keyof typeof owed)[]): Promise<void> {
    for (const step of steps) owed[step] = true;
    return loop.request();
  }

  const isBehind = (room: Pick<Room, 'lastSequence'>): boolean =>
    isAfter(lastSequence(room), tail ?? '0');

  const followsTail = ({ sequence }: RoomMessage): boolean =>
    tail !== null && !isAfter(sequence, incrementRoomSequence(tail));

  function repairGap(sequence: RoomSequence): void {
    heardOf = maxRoomSequence(heardOf ?? '0', sequence);
    void ask('messages');
  }

  function takeInOrder(message: RoomMessage): Promise<void> {
    const first = oldest();
    // A change to a message far up the history must not stand alone above the list.
    if (first && isAfter(first, message.sequence) && !isAfter(message.sequence, tail ?? '0')) {
      return stored.save([message], null);
    }
    return append(decrementRoomSequence(message.sequence), [message]);
  }

  async function takeOwn(message: RoomMessage): Promise<void> {
    if (followsTail(message)) return takeInOrder(message);
    repairGap(message.sequence);
    show({ messages: merged([message]) });
    await stored.save([message], null);
  }

  /** What was entered is still sent when the room has been left. */
  function checkAccount(): void {
    if (!ports.isSignedIn()) throw new Error('Room conversation changed.');
  }

  function takeLive(message: RoomMessage | undefined): void {
    if (message?.roomId === roomId && followsTail(message)) void takeInOrder(message);
    else repairGap(message?.sequence ?? '0');
  }

  function takeEvent(news: RoomBusEvent): void {
    if (!isOpen() || news.event === 'room.read.local') return;
    // Who came or went while the relay was away has left no event either.
    if (news.event === 'room.sync.request') void ask('context', 'messages');
    else if (news.event === 'room.replica.updated') {
      if (news.roomId === null || news.roomId === roomId) void ask('context', 'messages');
    } else if (news.roomId !== roomId) return;
    else if (news.event === 'room.message.created') takeLive(news.message);
    else void ask('context');
  }

  /** The list of rooms hears of what a lost event would have told, and of deleted history. */
  function takeListed(isOutdated: boolean, summary: RoomSummary | undefined): void {
    const { room } = shown.getState();
    if (isOutdated) void ask('context');
    if (!summary || !room) return;
    const { historyFromSequence } = summary;
    if (isAfter(historyFromSequence, floor())) show({ room: { ...room, historyFromSequence } });
    if (!heardOf && tail !== null && isBehind(summary)) repairGap(summary.lastSequence);
  }

  /** The service tells only members of a room what happens in it. */
  function lookAsStranger(): void {
    if (shown.getState().membership === 'none') void ask('context', 'messages');
  }

  async function fetchOlder(start: RoomSequence): Promise<void> {
    let before = start;
    /** A list that was cut or replaced meanwhile is not continued by this page. */
    const prepend = (page: { messages: RoomMessage[]; hasMore: boolean }): boolean => {
      if (oldest() !== before) return false;
      const messages = page.messages.length > 0 && { messages: merged(page.messages) };
      show({ ...messages, hasOlder: page.hasMore });
      before = oldest() ?? before;
      return true;
    };
    const held = await stored.readOlder(before).catch(() => ({ messages: [], hasMore: true }));
    if (!prepend(held) || held.messages.length === limit || !shown.getState().hasOlder) return;
    const through = decrementRoomSequence(before);
    const page = await client.listMessages(roomId, { before, limit });
    const from = page.messages[0]?.sequence;
    if (prepend(page) && from) {
      await savePage(page.messages, { from, through, hasOlder: page.hasMore });
    }
  }

  return {
    ...readable(shown),
    isCurrent,

    start() {
      stop = endAll(
        ports.subscribeEvents(takeEvent),
        ports.onNetworkReturn(() => void ask('context', 'messages')),
        followListedRoom(listed, shown.getState, takeListed),
        ports.everyLook(lookAsStranger),
        () => retry.reset(),
        readReport.stop,
      );
      const summary = listed.get();
      if (summary) showContext({ ...contextOf(summary), members: [] });
      void ask('context', 'messages');
    },

    stop() {
      stop?.();
      stop = null;
    },

    setActive(active, readsOlder = false) {
      isActive = active;
      isReadingOlder = readsOlder;
      reportRead();
    },

    loadInitial() {
      if (shown.getState().state === 'failed') show({ state: 'loading' });
      return ask('context', 'messages');
    },

    async loadOlderMessages() {
      const { hasOlder, loadingOlder } = shown.getState();
      const before = oldest();
      if (!before || !hasOlder || loadingOlder) return;
      show({ loadingOlder: true, olderLoadFailed: false });
      try {
        await fetchOlder(before);
        show({ loadingOlder: false });
      } catch (error) {
        if (!(await isLost(error))) show({ loadingOlder: false, olderLoadFailed: true });
      }
    },

    async sendMessage(body) {
      checkAccount();
      const message = await client.sendMessage(roomId, body);
      await takeOwn(message);
      return message;
    },

    async hasSent(trace) {
      for (let { after } = trace; ; ) {
        checkAccount();
        const { messages, hasMore } = await client.listMessages(roomId, { after, limit });
        const sent = findSent(messages, trace, accountId);
        if (sent) await takeOwn(sent);
        const end = messages.at(-1)?.sequence ?? after;
        if (sent || !hasMore || !isAfter(end, after)) return sent !== undefined;
        after = end;
      }
    },
  };
}
