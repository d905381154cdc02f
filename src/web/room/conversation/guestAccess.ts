import { currentOnly } from '@/model/async/currentOnly';
import { delay } from '@/model/async/delay';
import { wakeAt } from '@/model/async/wakeAt';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { keepingHeld } from '@/model/read/answers';
import { toMs } from '@/model/text/time';
import { orHeld } from '@/model/value/deepEqual';
import { RetryTimer } from '@/sync/engine/retryTimer';
import type { GuestRoomAccess, GuestRoomClient } from '@/web/room/guestRoomClient';

/** Nobody is asked again sooner after a failure. */
export const REOPEN_MS = 1500;

/** Browsers halt hidden pages. An answer that has waited for its page to go on may be hours old. */
const NAMED_FOR_MS = 5000;

interface Ports {
  client: Pick<GuestRoomClient, 'bootstrap'>;
  getHeld(): GuestRoomAccess | null;
  show(access: GuestRoomAccess): void;
  /** Gives the test whether the room as it is open now is still open. */
  whileOpen(): () => boolean;
  isHidden(): boolean;
  /** The guest's time is over, or the service lets them in no more. */
  onEnd(): void;
  /** The browser has been let in as somebody else. */
  onOtherGuest(): void;
}

/**
 * Keeps what a guest's browser is given of its room current, and knows when that ends. All tabs of a
 * browser share one access: while this page is hidden, somebody else may be let in from another.
 */
export function createGuestAccess(ports: Ports) {
  const refreshes = currentOnly();
  const retry = new RetryTimer(() => void refresh());
  let stopExpiry = () => {};
  /** A refusal is being checked. */
  let isDoubted = false;
  /** The service has named the guest since the page was last hidden. */
  let isNamed = false;

  function hold(next: GuestRoomAccess): void {
    isNamed = true;
    const held = ports.getHeld()?.members ?? [];
    const access = { ...next, members: orHeld(held, keepingHeld(next.members, held)) };
    ports.show(access);
    stopExpiry();
    const expiry = toMs(access.expiresAt);
    const expire = () => {
      if (Date.now() >= expiry) ports.onEnd();
      else stopExpiry = wakeAt(expiry, expire);
    };
    expire();
  }

  const isHeldGuest = ({ currentUser }: GuestRoomAccess): boolean =>
    currentUser.id === ports.getHeld()?.currentUser.id;

  /** Two of them may be answered in the wrong order, and then the newer one counts. */
  async function refresh(onRefused: () => unknown = doubt): Promise<void> {
    if (ports.isHidden()) return;
    const isWanted = ports.whileOpen();
    const isNewest = refreshes.begin();
    try {
      const { messages: _, hasOlder: __, ...access } = await ports.client.bootstrap();
      if (!isWanted() || !isNewest()) return;
      retry.reset();
      if (isHeldGuest(access)) hold(access);
      else ports.onOtherGuest();
    } catch (error) {
      if (!isWanted()) return;
      if ([401, 403].includes(apiErrorStatus(error) ?? 0)) onRefused();
      else if (isNewest()) retry.schedule();
    }
  }

  /** With the access goes all that the guest has written, and one refusal may be a proxy's. */
  async function doubt(): Promise<void> {
    if (isDoubted) return;
    isDoubted = true;
    const isWanted = ports.whileOpen();
    await delay(REOPEN_MS);
    isDoubted = false;
    if (isWanted()) void refresh(ports.onEnd);
  }

  return {
    hold,
    refresh: () => refresh(),
    doubt,
    /** The page was hidden, and an answer from before that names nobody. */
    seenAgain(): void {
      isNamed = false;
      refreshes.cancel();
    },
    /** Comes before all that the guest writes or uploads. Fails when the access is no longer theirs. */
    async checkGuest(): Promise<void> {
      const isWanted = ports.whileOpen();
      if (!isNamed || ports.isHidden()) {
        const askedAt = performance.now();
        const access = await ports.client.bootstrap();
        if (isWanted() && !isHeldGuest(access)) ports.onOtherGuest();
        if (performance.now() - askedAt > NAMED_FOR_MS)
          throw new Error('The answer came too late.');
      }
      if (!isWanted()) throw new Error('The access to the room has ended.');
    },
    stop(): void {
      retry.reset();
      stopExpiry();
    },
  };
}
