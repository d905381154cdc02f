import { currentOnly } from '@/model/async/currentOnly';
import { delay } from '@/model/async/delay';
import { wakeAt } from '@/model/async/wakeAt';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { NoAnswerError } from '@/model/failure/noAnswer';
import { withKnownRecords } from '@/model/read/answers';
import { toMs } from '@/model/text/time';
import { keptIfEqual } from '@/model/value/deepEqual';
import { serviceTimeAtLeast } from '@/service/http/serviceClock';
import { RetryTimer } from '@/sync/engine/retryTimer';
import type { GuestRoomAccess, GuestRoomClient } from '@/web/room/guestRoomClient';

/** The shortest time before a failed request is repeated. */
export const REOPEN_MS = 1500;

/** The pauses before the requests that check a refusal. The access has ended if the service refuses them all. */
const CHECK_PAUSES_MS = [REOPEN_MS, 5000, 10_000];

/**
 * An answer that took longer than this doesn't confirm who the guest is: the browser may have
 * paused the hidden page for hours.
 */
const LONGEST_ANSWER_MS = 5000;

interface Ports {
  client: Pick<GuestRoomClient, 'bootstrap'>;
  getAccess(): GuestRoomAccess | null;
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
 * Keeps the data of a guest's room up to date, and detects when the guest's access ends. All tabs
 * of a browser share one access, so another guest may sign in from another tab.
 */
export function createGuestAccess(ports: Ports) {
  const refreshes = currentOnly();
  const retry = new RetryTimer(() => void refresh());
  let stopExpiry = () => {};
  /** Whether a refusal by the service is being checked. */
  let isChecking = false;
  /** Whether the service has confirmed who the guest is since another one may have signed in. */
  let isConfirmed = false;

  function update(next: GuestRoomAccess): void {
    isConfirmed = true;
    const held = ports.getAccess()?.members ?? [];
    const access = { ...next, members: keptIfEqual(held, withKnownRecords(next.members, held)) };
    ports.show(access);
    stopExpiry();
    // The device's clock may be wrong by hours, so only the service's time counts. If the page doesn't know this
    // time, it stays open until the service refuses one of its regular requests.
    const expiry = toMs(access.expiresAt);
    if (serviceTimeAtLeast() >= expiry) ports.onEnd();
    else stopExpiry = wakeAt(expiry, ports.onEnd, serviceTimeAtLeast);
  }

  const isSameGuest = ({ currentUser }: GuestRoomAccess): boolean =>
    currentUser.id === ports.getAccess()?.currentUser.id;

  /**
   * Loads the room's data again. If two requests run, only the answer to the newer one is used. Resolves to
   * whether the service has refused the request.
   */
  async function load(): Promise<boolean> {
    if (ports.isHidden()) return false;
    const isWanted = ports.whileOpen();
    const isNewest = refreshes.begin();
    try {
      const { messages: _, hasOlder: __, ...access } = await ports.client.bootstrap();
      if (!isWanted() || !isNewest()) return false;
      retry.reset();
      if (isSameGuest(access)) update(access);
      else ports.onOtherGuest();
    } catch (error) {
      if (!isWanted()) return false;
      if ([401, 403].includes(apiErrorStatus(error) ?? 0)) return true;
      if (isNewest()) retry.schedule();
    }
    return false;
  }

  async function refresh(): Promise<void> {
    if (await load()) void checkRefusal();
  }

  /**
   * Call this after a refusal. The service may refuse for a few seconds by mistake. The room stays open
   * meanwhile, because the guest may be writing.
   */
  async function checkRefusal(): Promise<void> {
    if (isChecking) return;
    isChecking = true;
    const isWanted = ports.whileOpen();
    let isRefused = true;
    for (const pause of CHECK_PAUSES_MS) {
      await delay(pause);
      isRefused = isWanted() && (await load());
      if (!isRefused) break;
    }
    isChecking = false;
    if (isRefused) ports.onEnd();
  }

  return {
    update,
    refresh,
    checkRefusal,
    /**
     * Call this when another guest may have signed in. From then on, only answers to new requests confirm who the
     * guest is.
     */
    doubtGuest(): void {
      isConfirmed = false;
      refreshes.cancel();
    },
    /**
     * Call this before sending or uploading. Rejects if the access has ended or belongs to another
     * guest.
     */
    async checkGuest(): Promise<void> {
      const isWanted = ports.whileOpen();
      if (!isConfirmed || ports.isHidden()) {
        const askedAt = performance.now();
        const access = await ports.client.bootstrap();
        if (isWanted() && !isSameGuest(access)) ports.onOtherGuest();
        if (performance.now() - askedAt > LONGEST_ANSWER_MS)
          throw new NoAnswerError('The answer came too late.');
      }
      if (!isWanted()) throw new Error('The access to the room has ended.');
    },
    stop(): void {
      retry.reset();
      stopExpiry();
    },
  };
}
