import type { DesktopRoomConversationPort } from '@/desktop/rooms/desktopRoomDataPort';
import { delay } from '@/model/async/delay';
import type { Room, RoomMessage, RoomSequence } from '@/model/room/room';
import {
  aboveNewest,
  isAfterRoomSequence as isAfter,
  mergeRoomMessages,
} from '@/model/room/roomSequence';
import { isFarBehind, NEWEST_PATIENCE_MS } from '@/model/room/roomWindow';
import { orHeld } from '@/model/value/deepEqual';
import { keptIfSame } from '@/model/value/keptIfSame';
import type { RoomConversationState } from '@/rooms/conversation/roomConversationState';
import { type NewestPage, withNewestPage, withOlderPage } from '@/rooms/conversation/roomTail';
import { DESKTOP_ROOM_MESSAGE_PAGE_SIZE, ROOM_PAGE_SIZE } from '@/rooms/conversation/surfaceRules';

const limit = DESKTOP_ROOM_MESSAGE_PAGE_SIZE;

interface Ports {
  roomId: string;
  client: Pick<DesktopRoomConversationPort, 'listMessages'>;
  getShown(): RoomConversationState;
  show(change: Partial<RoomConversationState>): void;
  isReadingOlder(): boolean;
  /** Asks for another refresh. */
  onPatienceOver(): void;
}

/**
 * The window that the desktop's conversation has on its host's copy of the messages. One's own
 * message shows from the answer on, until a page brings the host's copy of it.
 */
export function createDesktopRoomMessages(ports: Ports) {
  const { roomId, client, getShown, show } = ports;
  const acknowledged = new Map<string, RoomMessage>();
  /** The list has kept what it shows while the host had the newest page. */
  let isLeftBehind = false;
  /** Until then, a list that is far from the newest message is held back. */
  let patienceEnds = 0;

  /** The new window. An object that says what the held one says is the held one. */
  function lay(list: readonly RoomMessage[], change: Partial<RoomConversationState>): void {
    for (const { id } of list) acknowledged.delete(id);
    const held = getShown().messages;
    const heldById = new Map(held.map((message) => [message.id, message]));
    const messages = mergeRoomMessages(list, [...acknowledged.values()]).map((message) =>
      orHeld(heldById.get(message.id) ?? message, message),
    );
    show({ ...change, messages: keptIfSame(held, messages) });
  }

  /** The host is about to get the newest page. */
  function isHeldBack({ lastSequence }: Room, page: NewestPage): boolean {
    const wait = patienceEnds - performance.now();
    if (getShown().state !== 'loading' || wait <= 0 || page.messages.length === 0) return false;
    if (!isFarBehind(page.through, lastSequence, ROOM_PAGE_SIZE)) return false;
    void delay(wait).then(ports.onPatienceOver);
    return true;
  }

  /** The page shows above the list at once, if it leads down to that. */
  function layNewest(page: NewestPage): void {
    const list = withNewestPage(getShown(), page, true);
    if (list) lay(list.messages, { tail: list.tail });
  }

  /**
   * The last page leads further down than what was shown. Kept whole, one new message would bring a
   * page of old ones with it.
   */
  function layWhole(page: NewestPage, oldest: RoomSequence | undefined): void {
    const list = withNewestPage(getShown(), page, ports.isReadingOlder());
    isLeftBehind = !list;
    if (!list) return;
    const { messages, tail } = list;
    const window = messages.filter(
      ({ sequence }, index) =>
        messages.length - index <= limit || (oldest !== undefined && !isAfter(oldest, sequence)),
    );
    const hasOlder = list.hasOlder || window.length < messages.length;
    lay(window, { tail, hasOlder, state: 'ready' });
  }

  return {
    isLeftBehind: () => isLeftBehind,

    open(): void {
      patienceEnds = performance.now() + NEWEST_PATIENCE_MS;
    },

    /**
     * The newest page shows at once; then all else that was shown is read again, page by page. Gives
     * whether it came to the end: what has come meanwhile goes first, and reads all the way itself.
     */
    async refresh(room: Room, isWanted: () => boolean, isRevised: () => boolean): Promise<boolean> {
      const oldest = getShown().messages[0]?.sequence;
      let read: RoomMessage[] = [];
      for (let before = aboveNewest(room.lastSequence); ; ) {
        const { messages, hasMore } = await client.listMessages(roomId, { before, limit });
        if (!isWanted()) return false;
        read = [...messages, ...read];
        const page = { messages: read, hasMore, through: read.at(-1)?.sequence ?? '0' };
        const first = messages[0]?.sequence;
        // A shorter page ends with what the host holds without a gap.
        const isLast = !first || !hasMore || messages.length < limit;
        if (isLast || !oldest || !isAfter(first, oldest)) {
          if (!isHeldBack(room, page)) layWhole(page, oldest);
          return true;
        }
        if (!isAfter(before, first)) throw new Error('Room replica cursor did not advance.');
        before = first;
        if (read.length === messages.length) layNewest(page);
        if (isRevised()) return false;
      }
    },

    async readOlder(isWanted: () => boolean): Promise<void> {
      const before = getShown().messages[0]?.sequence;
      if (!before) return;
      const page = await client.listMessages(roomId, { before, limit });
      const list = isWanted() && withOlderPage(getShown(), before, page);
      if (list) show(list);
    },

    takeOwn(message: RoomMessage): void {
      acknowledged.set(message.id, message);
      show({ messages: mergeRoomMessages(getShown().messages, [message]) });
    },

    /** Deleted history does not come back by one's own messages. */
    forgetOwnBelow(floor: RoomSequence): void {
      for (const { id, sequence } of acknowledged.values()) {
        if (isAfter(floor, sequence)) acknowledged.delete(id);
      }
    },
    forgetOwn: (): void => acknowledged.clear(),
  };
}
