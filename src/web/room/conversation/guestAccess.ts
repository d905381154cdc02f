import { currentOnly } from '@/model/async/currentOnly';
import { delay } from '@/model/async/delay';
import { wakeAt } from '@/model/async/wakeAt';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { withKnownRecords } from '@/model/read/answers';
import { toMs } from '@/model/text/time';
import { keptIfEqual } from '@/model/value/deepEqual';
import { RetryTimer } from '@/sync/engine/retryTimer';
import type { GuestRoomAccess, GuestRoomClient } from '@/web/room/guestRoomClient';

/** The shortest time before a failed request is repeated. */
export const REOPEN_MS = 1500;

/** Slower answers are not trusted: a browser may have paused the hidden page for hours. */
const NAMED_FOR_MS = 5000;

interface Ports {
  client: Pick<GuestRoomClient, 'bootstrap'>;
  getHeld(): GuestRoomAccess | null;
  show(access: GuestRoomAccess): void;
  /** Returns a function that tells whether the room has stayed open since this call. */
  whileOpen(): () => boolean;
  isHidden(): boolean;
  /** Called when the access has expired or was ended by the service. */
  onEnd(): void;
  /** Called when the browser is now signed in as another guest. */
  onOtherGuest(): void;
}

/**
 * Keeps the room's data of a guest's browser up to date, and notices when the access ends. All tabs
 * of a browser share one access: while this page is hidden, another guest may sign in from another
 * tab.
 */
export function createGuestAccess(ports: Ports) {
  const refreshes = currentOnly();
  const retry = new RetryTimer(() => void refresh());
  let stopExpiry = () => {};
  /** The service has refused a request, and this is being checked. */
  let isDoubted = false;
  /** The service has confirmed the guest since the page was last hidden. */
  let isNamed = false;

  function hold(next: GuestRoomAccess): void {
    isNamed = true;
    const held = ports.getHeld()?.members ?? [];
    const access = { ...next, members: keptIfEqual(held, withKnownRecords(next.members, held)) };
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

  /** Loads the room's data again. If answers arrive in the wrong order, the newer request counts. */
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

  /** Asks again before the access ends: a single refusal may come from a proxy. */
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
    /** Call this when the page is visible again: only new answers confirm who the guest is. */
    seenAgain(): void {
      isNamed = false;
      refreshes.cancel();
    },
    /** Call this before sending or uploading. Rejects if the access has ended or is another guest's. */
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
