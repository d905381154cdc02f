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
  onWaitOver(): void;
}

/**
 * Shows the newest part of the host's messages. The person's own message is shown as soon as the service
 * has accepted it, even if the host has not received it yet.
 */
export function createDesktopRoomMessages(ports: Ports) {
  const { roomId, client, getShown, show } = ports;
  /**
   * The person's own messages that the service has accepted, but that the host's copy may still lack. By
   * id.
   */
  const acknowledged = new Map<string, RoomMessage>();
  /** Whether the list still shows older messages although the host has the newest page. */
  let isLeftBehind = false;
  /** Until this time, the list is not shown if its last message is much older than the room's newest one. */
  let waitUntil = 0;

  /** Shows a list of messages. Unchanged messages keep their objects, so that their rows are not redrawn. */
  function showMessages(
    list: readonly RoomMessage[],
    change: Partial<RoomConversationState>,
  ): void {
    for (const { id } of list) acknowledged.delete(id);
    const shownBefore = getShown().messages;
    const shownById = new Map(shownBefore.map((message) => [message.id, message]));
    const messages = mergeRoomMessages(list, [...acknowledged.values()]).map((message) =>
      keptIfEqual(shownById.get(message.id) ?? message, message),
    );
    show({ ...change, messages: keptIfSame(shownBefore, messages) });
  }

  /** Whether the first page should not be shown yet, because the host will soon have the newest messages. */
  function shouldWait({ lastSequence }: Room, page: NewestPage): boolean {
    const wait = waitUntil - performance.now();
    if (getShown().state !== 'loading' || wait <= 0 || page.messages.length === 0) return false;
    if (!isFarBehind(page.through, lastSequence, ROOM_PAGE_SIZE)) return false;
    void delay(wait).then(ports.onWaitOver);
    return true;
  }

  /** Shows the newest page at once, if there is no gap between it and the messages that are already shown. */
  function showNewest(page: NewestPage): void {
    const list = withNewestPage(getShown(), page, true);
    if (list) showMessages(list.messages, { tail: list.tail });
  }

  /**
   * Shows everything that was read. The last page that was read may contain messages that are older than
   * the oldest shown one. They are left out. Otherwise the list would get longer with each refresh.
   */
  function showAllRead(page: NewestPage, oldest: RoomSequence | undefined): void {
    const list = withNewestPage(getShown(), page, ports.isReadingOlder());
    isLeftBehind = !list;
    if (!list) return;
    const { messages, tail } = list;
    const kept = messages.filter(
      ({ sequence }, index) =>
        messages.length - index <= limit || (oldest !== undefined && !isAfter(oldest, sequence)),
    );
    const hasOlder = list.hasOlder || kept.length < messages.length;
    showMessages(kept, { tail, hasOlder, state: 'ready' });
  }

  return {
    isLeftBehind: () => isLeftBehind,

    open(): void {
      waitUntil = performance.now() + NEWEST_PATIENCE_MS;
    },

    /**
     * Shows the newest page at once, then reads all other shown messages again, page by page. Returns whether
     * all were read. Stops at a new revision, because the next refresh reads everything again.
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
        // A shorter page means that the host has no more messages without a gap.
        const isLast = !first || !hasMore || messages.length < limit;
        if (isLast || !oldest || !isAfter(first, oldest)) {
          if (!shouldWait(room, page)) showAllRead(page, oldest);
          return true;
        }
        if (!isAfter(before, first)) throw new Error('Room replica cursor did not advance.');
        before = first;
        if (read.length === messages.length) showNewest(page);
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

    addOwn(message: RoomMessage): void {
      acknowledged.set(message.id, message);
      // Until the room is loaded, the list would be this one message.
      if (getShown().state !== 'ready') return;
      show({ messages: mergeRoomMessages(getShown().messages, [message]) });
    },

    /** Used after the room's history was deleted, so that the person's own old messages do not reappear. */
    forgetOwnBelow(floor: RoomSequence): void {
      for (const { id, sequence } of acknowledged.values()) {
        if (isAfter(floor, sequence)) acknowledged.delete(id);
      }
    },
    forgetOwn: (): void => acknowledged.clear(),
  };
}
