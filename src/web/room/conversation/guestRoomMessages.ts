import { listedCount } from '@/model/read/answers';
import type { RoomMessage } from '@/model/room/room';
import { isAfterRoomSequence as isAfter } from '@/model/room/roomSequence';
import {
  catchUp,
  followsTail,
  type ListNewer,
  type ShownMessages,
  withArrivals,
  withMessage,
  withNewestPage,
  withNextPage,
  withOlderPage,
} from '@/rooms/conversation/roomTail';
import { GUEST_ROOM_PAGE_SIZE } from '@/rooms/conversation/surfaceRules';
import { RetryTimer } from '@/sync/engine/retryTimer';
import { replicaLoop } from '@/sync/replica/replicaLoop';
import type { GuestRoomClient } from '@/web/room/guestRoomClient';

export interface GuestRoomMessages extends ShownMessages {
  loadingOlder: boolean;
  /** A new one whenever the guest has sent something: they are led to it, wherever they read. */
  sent: object;
}

interface Ports {
  client: Pick<GuestRoomClient, 'bootstrap' | 'newer' | 'older'>;
  getShown(): GuestRoomMessages;
  show(change: Partial<GuestRoomMessages>): void;
  /** Gives the test whether the room as it is open now is still open. */
  whileOpen(): () => boolean;
  isHidden(): boolean;
  onFailure(error: unknown): void;
}

/** The messages that a guest's browser holds of its room. */
export function createGuestRoomMessages(ports: Ports) {
  const { client, getShown, show } = ports;
  /** The list keeps what it shows. */
  let isReadingOlder = false;
  const catchUps = replicaLoop({ pass, onFailure: failed });
  const retry = new RetryTimer(() => void catchUps.request());

  const listNewer: ListNewer = async (after) => {
    const messages = await client.newer(after);
    return { messages, hasMore: listedCount(messages) >= GUEST_ROOM_PAGE_SIZE };
  };

  async function pass(): Promise<void> {
    const isWanted = ports.whileOpen();
    await catchUp(
      {
        getShown,
        isWanted: () => isWanted() && !ports.isHidden(),
        isReadingOlder: () => isReadingOlder,
        listNewer,
        takeNext({ messages }) {
          if (isWanted()) show(withNextPage(getShown(), messages));
        },
        fetchNewest,
      },
      false,
    );
    retry.reset();
  }

  /** The newest messages come with the room. Gives whether there is more to fetch. */
  async function fetchNewest(): Promise<boolean> {
    const isWanted = ports.whileOpen();
    const { messages, hasOlder: hasMore } = await client.bootstrap();
    if (!isWanted()) return false;
    const shown = getShown();
    const page = { messages, hasMore, through: messages.at(-1)?.sequence ?? '0' };
    // The service may not have them at hand.
    if (!isAfter(page.through, shown.tail ?? '0')) return true;
    const list = withNewestPage(shown, withArrivals(shown, page), isReadingOlder);
    if (list) show(list);
    return !list;
  }

  function failed(error: unknown): void {
    if (!ports.whileOpen()()) return;
    ports.onFailure(error);
    retry.schedule();
  }

  return {
    listNewer,
    catchUp: (): void => void catchUps.request(),
    stop: (): void => retry.reset(),

    /** Whether the newest messages are in view. */
    follow(follows: boolean): void {
      isReadingOlder = !follows;
    },

    /** One message that was announced, or that the guest has sent. */
    take(message: RoomMessage, change?: Partial<GuestRoomMessages>): void {
      const shown = getShown();
      show({ ...withMessage(shown, message), ...change });
      if (!followsTail(shown, message.sequence)) void catchUps.request();
    },

    async loadOlder(): Promise<void> {
      const { messages, hasOlder, loadingOlder } = getShown();
      const before = messages[0]?.sequence;
      if (!before || !hasOlder || loadingOlder) return;
      const isWanted = ports.whileOpen();
      show({ loadingOlder: true });
      const page = await client.older(before).catch(() => null);
      if (!isWanted()) return;
      show({ ...(page && withOlderPage(getShown(), before, page)), loadingOlder: false });
    },
  };
}
