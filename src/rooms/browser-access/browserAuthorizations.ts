import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { wakeAt } from '@/model/async/wakeAt';
import { withKnownRecords } from '@/model/read/answers';
import type { RoomBrowserAuthorization } from '@/model/room/room';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { toMs } from '@/model/text/time';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import type { RoomPagePorts } from '@/rooms/settings/roomPagePorts';
import { serviceNow } from '@/service/http/serviceClock';

const RELOADING_EVENTS = new Set(['room.updated', 'room.sync.request', 'room.membership.updated']);

export const isUnexpired = ({ expiresAt }: { expiresAt: string }): boolean =>
  toMs(expiresAt) > serviceNow();

/** The browsers signed in to a room as this account, each until it expires or is signed out. */
export function createBrowserAuthorizations(
  roomId: string,
  ports: RoomPagePorts<'listBrowserAuthorizations'>,
) {
  const store = createStore<RoomBrowserAuthorization[]>()(() => []);
  const loads = currentOnly(ports.isCurrent);
  /**
   * Browsers that the person has signed out in the sheet. They are left out here, because a list
   * that was requested before may still contain them.
   */
  const ended = new Set<string>();
  let stopWaiting = () => {};

  /** Keeps only the browsers that are still signed in. Runs again when the next one expires. */
  function update(listed = store.getState()): void {
    const signedIn = listed.filter(
      (entry) => entry.roomId === roomId && !ended.has(entry.id) && isUnexpired(entry),
    );
    store.setState(signedIn, true);
    stopWaiting();
    const ends = signedIn.map(({ expiresAt }) => toMs(expiresAt));
    // 20 ms later, the browser has certainly expired.
    const next = ends.length > 0 ? Math.min(...ends) + 20 : null;
    stopWaiting = wakeAt(next, () => update(), serviceNow);
  }

  async function load(): Promise<void> {
    if (getAppActivity() !== 'active') return;
    const isWanted = loads.begin();
    const listed = await ports.listBrowserAuthorizations().catch(() => null);
    if (listed && isWanted()) update(withKnownRecords(listed, store.getState()));
  }

  return {
    ...readable(store),
    load,

    focus(): () => void {
      update();
      void load();
      return endAll(
        subscribeRoomEvents(({ event }) => void (RELOADING_EVENTS.has(event) && load())),
        subscribeAppActivity(load),
        loads.cancel,
        () => stopWaiting(),
      );
    },

    forget(ids: readonly string[]): void {
      for (const id of ids) ended.add(id);
      store.setState((signedIn) => signedIn.filter(({ id }) => !ended.has(id)), true);
    },
  };
}
