import type { DesktopRoomConversationPort } from '@/desktop/rooms/desktopRoomDataPort';
import { delay } from '@/model/async/delay';
import type { Room, RoomMessage, RoomSequence } from '@/model/room/room';
import {
  aboveNewest,
  isAfterRoomSequence as isAfter,
  mergeRoomMessages,
} from '@/model/room/roomSequence';
import { isFarBehind, NEWEST_PATIENCE_MS } from '@/model/room/roomWindow';
import { keptIfEqual } from '@/model/value/deepEqual';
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
  /** Requests another refresh. */
  onPatienceOver(): void;
}

/**
 * The part of the host's messages that the conversation shows. One's own message is shown as soon as the
 * service has accepted it, until a page contains the host's copy.
 */
export function createDesktopRoomMessages(ports: Ports) {
  const { roomId, client, getShown, show } = ports;
  const acknowledged = new Map<string, RoomMessage>();
  /** The host has the newest page, but the list has stayed at older messages. */
  let isLeftBehind = false;
  /** Until this time, a list that is far behind the newest message is not shown yet. */
  let patienceEnds = 0;

  /** Shows a new list of messages. Unchanged ones keep their objects, and so their rows. */
  function lay(list: readonly RoomMessage[], change: Partial<RoomConversationState>): void {
    for (const { id } of list) acknowledged.delete(id);
    const held = getShown().messages;
    const heldById = new Map(held.map((message) => [message.id, message]));
    const messages = mergeRoomMessages(list, [...acknowledged.values()]).map((message) =>
      keptIfEqual(heldById.get(message.id) ?? message, message),
    );
    show({ ...change, messages: keptIfSame(held, messages) });
  }

  /** Whether the first page should wait, because the host is about to receive the newest messages. */
  function isHeldBack({ lastSequence }: Room, page: NewestPage): boolean {
    const wait = patienceEnds - performance.now();
    if (getShown().state !== 'loading' || wait <= 0 || page.messages.length === 0) return false;
    if (!isFarBehind(page.through, lastSequence, ROOM_PAGE_SIZE)) return false;
    void delay(wait).then(ports.onPatienceOver);
    return true;
  }

  /** Shows the newest page at once if it joins the messages that are shown already. */
  function layNewest(page: NewestPage): void {
    const list = withNewestPage(getShown(), page, true);
    if (list) lay(list.messages, { tail: list.tail });
  }

  /**
   * The last page may begin with older messages than those that were shown. They are cut off. Otherwise
   * each new message would bring a page of old ones with it.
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
     * Shows the newest page at once, then reads all other shown messages again, page by page. Returns
     * whether that was completed. It stops at a new revision, because the next refresh reads everything
     * anyway.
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
        // If a page is shorter, the host has no more messages without a gap.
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

    /** After the history was deleted, one's own old messages must not reappear. */
    forgetOwnBelow(floor: RoomSequence): void {
      for (const { id, sequence } of acknowledged.values()) {
        if (isAfter(floor, sequence)) acknowledged.delete(id);
      }
    },
    forgetOwn: (): void => acknowledged.clear(),
  };
}
