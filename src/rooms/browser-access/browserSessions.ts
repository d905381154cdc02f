import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { failureKey } from '@/model/failure/unconfirmedChange';
import type { RoomBrowserSession } from '@/model/room/room';
import { publishRoomSyncRequest } from '@/model/room/roomEvents';
import { readable, type ScreenModel } from '@/model/screen/screenModel';
import { endAll, whenever } from '@/model/screen/whenever';
import type { RoomPagePorts } from '@/rooms/settings/roomPagePorts';
import { isUnexpired } from './browserAuthorizations';

export type BrowserAccessFailure =
  | 'spaces_browser_login_load_failed'
  | 'spaces_browser_session_revoke_failed'
  | 'failure_unconfirmed';

interface BrowserSessionsState {
  isOpen: boolean;
  rows: RoomBrowserSession[];
  loading: boolean;
  error: BrowserAccessFailure | null;
  endingIds: readonly string[];
}

interface Authorizations extends ScreenModel<readonly { id: string }[]> {
  load(): Promise<void>;
  forget(ids: readonly string[]): void;
}

/**
 * The model of the sheet that lists the browsers signed in to a room. `authorizations` knows which
 * browsers are signed in, the rows also have their details. The open sheet reloads its rows
 * whenever `authorizations` changes.
 */
export function createBrowserSessions(
  roomId: string,
  authorizations: Authorizations,
  ports: RoomPagePorts<'listBrowserSessions' | 'revokeBrowserSession'>,
) {
  const store = createStore<BrowserSessionsState>()(() => ({
    isOpen: false,
    rows: [],
    loading: false,
    error: null,
    endingIds: [],
  }));
  const { getState, setState } = store;
  const loads = currentOnly(ports.isCurrent);
  const authorizedIds = () => authorizations.getState().map(({ id }) => id);
  let stopFollowing = () => {};

  /**
   * Loads the rows. The error of a sign-out stays, because successful sign-outs cause a reload, which
   * must not hide that another one has failed.
   */
  async function load(): Promise<void> {
    const isWanted = loads.begin();
    const listed = await ports.listBrowserSessions(roomId).catch(() => null);
    if (!isWanted()) return;
    const { rows, error } = getState();
    const ids = authorizedIds();
    const isSignedIn = (row: RoomBrowserSession) =>
      ids.includes(row.id) && row.status === 'active' && isUnexpired(row);
    const failed = error !== null && error !== 'spaces_browser_login_load_failed';
    setState({
      loading: false,
      rows: (listed ?? (failed ? rows : [])).filter(isSignedIn),
      error: failed ? error : listed ? null : 'spaces_browser_login_load_failed',
    });
  }

  function close(): void {
    stopFollowing();
    setState({ isOpen: false });
  }

  return {
    ...readable(store),
    stop: close,
    close,

    open(): void {
      if (getState().isOpen) return;
      setState({ isOpen: true, loading: true, rows: [], error: null });
      const follow = whenever([authorizations], () => [authorizedIds().join()], load);
      stopFollowing = endAll(follow, loads.cancel);
    },

    /** Signs browsers out. */
    async end(endingIds: readonly string[]): Promise<void> {
      if (endingIds.length === 0 || getState().endingIds.length > 0 || !ports.isCurrent()) return;
      setState({ endingIds, error: null });
      const answers = await Promise.allSettled(
        endingIds.map((id) => ports.revokeBrowserSession(roomId, id)),
      );
      if (!ports.isCurrent()) return;
      const ended = endingIds.filter((_, at) => answers[at]?.status === 'fulfilled');
      const failed = answers.find((answer) => answer.status === 'rejected');
      const error = failed
        ? failureKey(failed.reason, 'spaces_browser_session_revoke_failed')
        : null;
      const rows = getState().rows.filter(({ id }) => !ended.includes(id));
      setState({ rows, endingIds: [], error });
      if (!error && rows.length === 0) close();
      // The sheet shows the error. If it was closed meanwhile, a message tells the person that the
      // browser may still be signed in.
      if (error && !getState().isOpen) ports.tell(error);
      if (ended.length > 0) {
        authorizations.forget(ended);
        // Lets all other screens load the room again.
        publishRoomSyncRequest('app-foreground');
      } else await Promise.all([authorizations.load(), getState().isOpen && load()]);
    },
  };
}

export type BrowserSessions = ReturnType<typeof createBrowserSessions>;
