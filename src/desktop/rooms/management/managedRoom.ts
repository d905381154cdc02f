import { createStore } from 'zustand/vanilla';
import { i18n } from '@/i18n/setup';
import { currentOnly } from '@/model/async/currentOnly';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import type { Room, RoomInvitation, RoomJoinApplication, RoomMember } from '@/model/room/room';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { alert } from '@/platform/dialogs';
import { concernsRoomOnDesktop } from '@/rooms/concernsRoom';
import { resolveDesktopRoomPermissions } from '@/rooms/roomPermissions';
import { type ChangeFailure, changeFailure } from '@/rooms/settings/changeFailure';
import { isRoomUnavailable } from '@/sync/account/clients/roomAccountClient';
import type { DesktopRoomManagementClient } from './desktopRoomManagementClient';

interface Loaded {
  room: Room | null;
  /** In the order in which the host returns them. */
  members: RoomMember[];
  /** Requests to join the room. Only the owner sees them. */
  requests: RoomJoinApplication[];
}

export interface RoomManagementState extends Loaded {
  invite: RoomInvitation | null;
  loading: boolean;
  /** Whether the invitation's link is loading, or still has to be loaded. */
  inviting: boolean;
  /** The name of the running change. Only one change runs at a time. */
  busy: string | null;
  /** "unavailable": the account may not see the room any more, and the room's data was removed here. */
  failure: 'unavailable' | 'load' | ChangeFailure | null;
}

export interface ManagedRoomOptions {
  accountId: string;
  roomId: string;
  /** Whether this account is still signed in. */
  isSignedIn(): boolean;
  client: DesktopRoomManagementClient;
}

/** Why the last change has failed. */
export const changeFailureIn = ({ failure }: RoomManagementState): ChangeFailure | null =>
  failure === 'load' || failure === 'unavailable' ? null : failure;

const NOTHING: Loaded = { room: null, members: [], requests: [] };

/**
 * One room as the host reports it. After each change, even a refused one, the room is read again, and the
 * change is shown only then. If the service refuses a change, the room stays here. If it refuses a read,
 * the room is removed here.
 *
 *     at rest ──event───▶ reading ──▶ at rest
 *     at rest ──change──▶ busy ──▶ reading ──▶ at rest
 *
 * A change can also begin during a read. The answer of that read is then ignored.
 */
export function createManagedRoom({ accountId, roomId, isSignedIn, client }: ManagedRoomOptions) {
  const store = createStore<RoomManagementState>()(() => ({
    ...NOTHING,
    invite: null,
    loading: true,
    inviting: true,
    busy: null,
    failure: null,
  }));
  const { getState, setState } = store;
  let unsubscribe: (() => void) | undefined;
  const isCurrent = () => !!unsubscribe && isSignedIn();
  const readings = currentOnly(isCurrent);
  let isReading = false;
  /** Whether something has changed since the last reading began. */
  let isOutdated = false;

  async function read(): Promise<Loaded> {
    const [{ room }, members] = await Promise.all([
      client.getRoom(roomId),
      client.listMembers(roomId),
    ]);
    const { canManage } = resolveDesktopRoomPermissions(accountId, room, members);
    return {
      room,
      members,
      requests: canManage ? await client.listPendingJoinRequests(roomId) : [],
    };
  }

  /** Reads and shows the room. If that fails, the shown data stays, unless the room is gone. */
  async function show(failure: 'load' | ChangeFailure): Promise<void> {
    const isWanted = readings.begin();
    isReading = true;
    isOutdated = false;
    try {
      const loaded = await read();
      if (!isWanted()) return;
      isReading = false;
      setState((held) => ({
        ...loaded,
        loading: false,
        // Another join policy may have made the known invitation invalid.
        ...(held.room?.joinPolicy !== loaded.room?.joinPolicy && { invite: null, inviting: true }),
        failure: changeFailureIn(held),
      }));
    } catch (error) {
      if (!isWanted()) return;
      isReading = false;
      const isGone = isRoomUnavailable(error) || isRefusal(error, 'AUTH_REQUIRED');
      const gone = { ...NOTHING, invite: null, failure: 'unavailable' } as const;
      setState({ loading: false, ...(isGone ? gone : { failure }) });
    }
  }

  /** Reads the room again. Events during a read or a change cause one more read afterwards. */
  async function refresh(): Promise<void> {
    isOutdated = true;
    if (isReading || getState().busy || !isCurrent()) return;
    setState({ loading: true });
    await show('load');
    if (isOutdated) await refresh();
  }

  return {
    store,
    isCurrent,
    refresh,

    /** Returns whether the change was made. If the person `leaves` the room, it is not read again. */
    async change(busy: string, act: () => Promise<unknown>, { leaves = false } = {}) {
      if (getState().busy || !isCurrent()) return false;
      // The answer of a running read is ignored, because it may not contain the change.
      const isWanted = readings.begin();
      isReading = false;
      setState({ busy, loading: false, failure: null });
      const failure = await act().then(() => null, changeFailure);
      if (!isWanted()) {
        // The page has closed, so an alert shows the failure.
        if (failure && isSignedIn()) alert(getState().room?.name ?? '', i18n.t(failure));
        return false;
      }
      // If the change was refused, the person can already correct it while the room is read again.
      if (failure) setState({ busy: null, failure });
      if (failure || !leaves) await show(failure ?? 'load');
      if (!isCurrent()) return false;
      if (!failure) setState({ busy: null });
      if (isOutdated) void refresh();
      return !failure;
    },

    start(): void {
      unsubscribe = subscribeRoomEvents((news) => {
        if (concernsRoomOnDesktop(news, roomId)) void refresh();
      });
      void refresh();
    },

    stop(): void {
      unsubscribe?.();
      unsubscribe = undefined;
      readings.cancel();
      isReading = false;
      setState({ busy: null });
    },
  };
}
