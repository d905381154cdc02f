import { createStore } from 'zustand/vanilla';
import {
  type DesktopRoomConversationPort,
  desktopRoomLoss,
} from '@/desktop/rooms/desktopRoomDataPort';
import { currentOnly } from '@/model/async/currentOnly';
import { delay } from '@/model/async/delay';
import type {
  Room,
  RoomMember,
  RoomMessage,
  RoomMessageDraft,
  RoomSequence,
} from '@/model/room/room';
import { roomMembership } from '@/model/room/roomMembership';
import {
  incrementRoomSequence,
  isAfterRoomSequence as isAfter,
  mergeRoomMessages,
} from '@/model/room/roomSequence';
import { isFarBehind, NEWEST_PATIENCE_MS, withNewestPage } from '@/model/room/roomWindow';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { orHeld } from '@/model/value/deepEqual';
import { keptIfSame } from '@/model/value/keptIfSame';
import { findSent } from '@/rooms/conversation/findSent';
import {
  EMPTY_ROOM_CONVERSATION,
  type RoomConversation,
  type RoomConversationState,
} from '@/rooms/conversation/roomConversationState';
import { createRoomReadReport } from '@/rooms/conversation/roomReadReport';
import { ROOM_PAGE_SIZE } from '@/rooms/conversation/storedConversation';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import { RetryTimer } from '@/sync/engine/retryTimer';
import { replicaLoop } from '@/sync/replica/replicaLoop';

export const DESKTOP_ROOM_MESSAGE_PAGE_SIZE = 300;
const limit = DESKTOP_ROOM_MESSAGE_PAGE_SIZE;
const LOOK_AFTER_MS = [0, 500, 2000];

export interface DesktopRoomConversationPorts {
  accountId: string;
  roomId: string;
  isSignedIn(): boolean;
  client: DesktopRoomConversationPort;
  /** Calls back whenever the host's copy of the room has changed, and says whether only by messages. */
  subscribeRevision(listener: (change: { onlyMessages: boolean }) => void): () => void;
  /** Calls back when the device goes from offline to online; gives the end of that. */
  onNetworkReturn(listener: () => void): () => void;
  /** Has the host ask the service for what has changed. */
  requestSync(): Promise<unknown>;
  /** The person may no longer see the room. */
  onForbidden(): void;
}

/**
 * The desktop's conversation of a room: a window on the host's copy, read again at each revision.
 * The host mends gaps and keeps the store. One's own message shows from the answer on, until a page
 * brings the host's copy of it.
 */
export function createDesktopRoomConversation(
  ports: DesktopRoomConversationPorts,
): RoomConversation {
  const { roomId, client } = ports;
  const shown = createStore<RoomConversationState>(() => EMPTY_ROOM_CONVERSATION);
  const acknowledged = new Map<string, RoomMessage>();
  const runs = currentOnly();
  const memberReads = currentOnly();
  /** Whether the run that was latest at the time of the call still goes on. */
  let isOpen = () => false;
  let isActive = false;
  /** The list keeps what it shows. */
  let isReadingOlder = false;
  /** It has kept it while the host had the newest page. */
  let isLeftBehind = false;
  /** Until then, a list that is far from the newest message is held back. */
  let patienceEnds = 0;
  /** Since the refresh under way began. */
  let isRevised = false;
  let owesMembers = true;
  let membershipId: string | null | undefined;
  let stop = () => {};
  let ask: (work: 'refresh' | 'older') => Promise<void> = async () => {};

  const refreshRetry = new RetryTimer(() => void ask('refresh'));
  const readReport = createRoomReadReport({
    send: (sequence) => client.updateReadState(roomId, sequence),
  });

  function reportRead(): void {
    const seen = shown.getState();
    if (isActive && isOpen() && seen.state === 'ready') readReport.see(seen);
  }

  function show(change: Partial<RoomConversationState>): void {
    shown.setState(change);
    reportRead();
  }

  function takeFailure(error: unknown): void {
    owesMembers = true;
    const loss = desktopRoomLoss(error);
    if (loss) {
      acknowledged.clear();
      shown.setState({ ...EMPTY_ROOM_CONVERSATION, state: 'forbidden' });
      if (loss === 'FORBIDDEN') ports.onForbidden();
      return;
    }
    if (shown.getState().state !== 'ready') shown.setState({ state: 'failed' });
    refreshRetry.schedule();
  }

  /** The new window. An object that says what the held one says is the held one. */
  function lay(read: readonly RoomMessage[], change: Partial<RoomConversationState> = {}): void {
    for (const { id } of read) acknowledged.delete(id);
    const held = shown.getState();
    const heldById = new Map(held.messages.map((message) => [message.id, message]));
    const messages = mergeRoomMessages(read, [...acknowledged.values()]).map((message) =>
      orHeld(heldById.get(message.id) ?? message, message),
    );
    show({ ...change, messages: keptIfSame(held.messages, messages) });
  }

  function showContext(room: Room | null, members: RoomMember[]): void {
    const held = shown.getState();
    const userId = ports.accountId;
    show({
      room: orHeld(held.room, room),
      members: orHeld(held.members, members),
      membership: room && roomMembership({ room, membershipId, members, userId }),
    });
  }

  /** The host may have to ask the service for them, and no message waits for that. */
  async function readMembers(): Promise<void> {
    const [isWanted, isNewest] = [isOpen, memberReads.begin()];
    owesMembers = false;
    try {
      const members = await client.listMembers(roomId);
      if (isWanted() && isNewest()) showContext(shown.getState().room, members);
    } catch (error) {
      if (!isWanted() || !isNewest()) return;
      if (desktopRoomLoss(error)) return takeFailure(error);
      owesMembers = true;
      refreshRetry.schedule();
    }
  }

  /** Null when nobody waits any more. */
  async function readContext(): Promise<Room | null> {
    const isWanted = isOpen;
    if (owesMembers) void readMembers();
    const { room, ...own } = await client.getRoom(roomId);
    if (!isWanted()) return null;
    membershipId = own.membershipId;
    for (const { id, sequence } of acknowledged.values()) {
      if (isAfter(room.historyFromSequence, sequence)) acknowledged.delete(id);
    }
    showContext(room, shown.getState().members);
    return room;
  }

  /** The newest page shows at once; then all else that was shown is read again, page by page. */
  async function refresh(): Promise<void> {
    const isWanted = isOpen;
    isRevised = false;
    const room = await readContext();
    if (!room) return;
    const oldest = shown.getState().messages[0]?.sequence;
    let read: RoomMessage[] = [];
    for (let before = incrementRoomSequence(room.lastSequence); ; ) {
      const { messages, hasMore } = await client.listMessages(roomId, { before, limit });
      if (!isWanted()) return;
      read = [...messages, ...read];
      const first = messages[0]?.sequence;
      // A shorter page ends with what the host holds without a gap.
      const isLast = !first || !hasMore || messages.length < limit;
      if (isLast || !oldest || !isAfter(first, oldest)) {
        if (!isHeldBack(room, read)) layWhole(read, oldest, hasMore);
        if (!owesMembers) refreshRetry.reset();
        return;
      }
      if (!isAfter(before, first)) throw new Error('Room replica cursor did not advance.');
      before = first;
      if (read.length === messages.length) layNewest(messages);
      // What came meanwhile goes first, and reads all the way itself.
      if (isRevised) return;
    }
  }

  /** The host is about to get the newest page. */
  function isHeldBack({ lastSequence }: Room, read: readonly RoomMessage[]): boolean {
    const wait = patienceEnds - Date.now();
    const newest = read.at(-1)?.sequence;
    if (shown.getState().state !== 'loading' || wait <= 0 || !newest) return false;
    if (!isFarBehind(newest, lastSequence, ROOM_PAGE_SIZE)) return false;
    void delay(wait).then(() => ask('refresh'));
    return true;
  }

  /** Above what is shown, if it leads down to that. */
  function layNewest(page: readonly RoomMessage[]): void {
    const list = withNewestPage(shown.getState().messages, page, true);
    if (list) lay(list);
  }

  /**
   * The last page leads further down than what was shown. Kept whole, one new message would bring a
   * page of old ones with it.
   */
  function layWhole(
    read: readonly RoomMessage[],
    oldest: RoomSequence | undefined,
    hasMore: boolean,
  ) {
    const held = shown.getState();
    const list = hasMore ? withNewestPage(held.messages, read, isReadingOlder) : read;
    isLeftBehind = !list;
    if (!list) return;
    const window = list.filter(
      ({ sequence }, index) =>
        list.length - index <= limit || (oldest !== undefined && !isAfter(oldest, sequence)),
    );
    const hasOlder = list[0] === read[0] ? hasMore : held.hasOlder;
    lay(window, { hasOlder: hasOlder || window.length < list.length, state: 'ready' });
  }

  async function readOlder(): Promise<void> {
    const isWanted = isOpen;
    const before = shown.getState().messages[0]?.sequence;
    if (!before) return;
    const { messages, hasMore } = await client.listMessages(roomId, { before, limit });
    if (!isWanted()) return;
    show({
      messages: mergeRoomMessages(shown.getState().messages, messages),
      hasOlder: hasMore,
    });
  }

  async function loadInitial(): Promise<void> {
    if (!isOpen()) return;
    await ports.requestSync().catch(() => {});
    await ask('refresh');
  }

  return {
    ...readable(shown),
    isCurrent: () => isOpen(),
    loadInitial,

    start(): void {
      const isLatest = runs.begin();
      const isWanted = () => isLatest() && ports.isSignedIn();
      isOpen = isWanted;
      owesMembers = true;
      patienceEnds = Date.now() + NEWEST_PATIENCE_MS;
      shown.setState({ loadingOlder: false });
      const loop = replicaLoop<'refresh' | 'older'>({
        async pass(asked) {
          if (!isWanted()) return;
          if (asked.includes('refresh')) {
            await refresh().catch((error) => isWanted() && takeFailure(error));
          }
          if (!asked.includes('older') || !isWanted()) return;
          await readOlder().catch((error) => {
            if (!isWanted()) return;
            if (desktopRoomLoss(error)) takeFailure(error);
            else shown.setState({ olderLoadFailed: true });
          });
          if (isWanted()) shown.setState({ loadingOlder: false });
        },
        onFailure: () => {},
      });
      ask = loop.request;
      stop = endAll(
        runs.cancel,
        loop.stop,
        () => refreshRetry.reset(),
        readReport.stop,
        ports.onNetworkReturn(readReport.hurry),
        ports.subscribeRevision(({ onlyMessages }) => {
          isRevised = true;
          if (!onlyMessages) owesMembers = true;
          void loop.request('refresh');
        }),
      );
      void loop.request('refresh');
    },
    stop: () => stop(),

    async loadOlderMessages(): Promise<void> {
      const { loadingOlder, hasOlder } = shown.getState();
      if (!isOpen() || loadingOlder || !hasOlder) return;
      shown.setState({ loadingOlder: true, olderLoadFailed: false });
      await ask('older');
    },

    /** What was entered is still sent when the room has been left. */
    async sendMessage(body: RoomMessageDraft): Promise<RoomMessage> {
      const isWanted = isOpen;
      const { state, membership } = shown.getState();
      if (!ports.isSignedIn() || state !== 'ready' || (membership ?? 'active') !== 'active') {
        throw new Error('Room conversation is unavailable.');
      }
      try {
        const message = await client.sendMessage(roomId, body);
        if (isWanted() && shown.getState().state === 'ready') {
          acknowledged.set(message.id, message);
          show({ messages: mergeRoomMessages(shown.getState().messages, [message]) });
        }
        return message;
      } catch (error) {
        // That does not say whether the room can still be read: only a read does.
        if (desktopRoomLoss(error)) void loadInitial();
        throw error;
      }
    },

    /** The host is not told when it has the newest messages, so it is looked at a few times. */
    async hasSent(trace: RoomMessageTrace): Promise<boolean> {
      await ports.requestSync();
      for (const pause of LOOK_AFTER_MS) {
        await delay(pause);
        if (!ports.isSignedIn()) break;
        const { messages } = await client.listMessages(roomId, { after: trace.after, limit });
        if (findSent(messages, trace, ports.accountId)) return true;
      }
      return false;
    },

    setActive(active: boolean, readsOlder = false): void {
      isActive = active;
      isReadingOlder = readsOlder;
      if (isLeftBehind && !readsOlder) void ask('refresh');
      reportRead();
    },
  };
}
