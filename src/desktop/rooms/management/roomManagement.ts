import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { isDenied, isRefusal } from '@/model/failure/apiErrorStatus';
import type {
  Room,
  RoomInvitation,
  RoomJoinApplication,
  RoomJoinPolicy,
  RoomMember,
} from '@/model/room/room';
import { type RoomBusEvent, subscribeRoomEvents } from '@/model/room/roomEvents';
import { hasLeftRoom } from '@/model/room/roomMembership';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { DesktopHostError } from '@/platform/desktopHost/call';
import { AGENT_LIMIT_CHOICES } from '@/rooms/roomLimits';
import { isRoomChanged } from '@/rooms/settings/isRoomChanged';
import type { RoomChanges } from '@/sync/account/clients/roomAccountClient';
import type { DesktopRoomManagementClient } from './desktopRoomManagementClient';
import { resolveDesktopRoomPermissions } from './roomPermissions';

interface Loaded {
  room: Room | null;
  /** In the host's order. */
  members: RoomMember[];
  /** Only the owner learns of them. */
  requests: RoomJoinApplication[];
}

export interface RoomManagementState extends Loaded {
  invite: RoomInvitation | null;
  loading: boolean;
  /** The invitation is being asked for. */
  inviting: boolean;
  /** What is being changed, one thing at a time. */
  busy: string | null;
  /** "unavailable": the account may no longer see the room, and nothing of it is left here. */
  failure: 'unavailable' | 'load' | 'action' | null;
}

interface Change {
  /** The page closes once it is done. */
  leaves?: boolean;
  /** Tells by the room as it is now whether a change without an answer was made. */
  isMade?(now: Loaded): boolean;
}

interface Options {
  accountId: string;
  roomId: string;
  /** Whether that account is still the one signed in. */
  isSignedIn(): boolean;
  client: DesktopRoomManagementClient;
}

const NOTHING: Loaded = { room: null, members: [], requests: [] };

const isUnavailable = (error: unknown): boolean =>
  isRefusal(error, 'FORBIDDEN') ||
  isRefusal(error, 'NOT_FOUND') ||
  (error instanceof DesktopHostError && error.code === 'AUTH_REQUIRED');

const concerns = (event: RoomBusEvent, roomId: string): boolean =>
  event.event !== 'room.sync.request' && (event.roomId ?? roomId) === roomId;

/**
 * One room with all that can be changed in it. Nothing shows before the host tells it: after each
 * change, done or refused, the room is read again, and that reading alone decides whether there is
 * still a room.
 *
 *     reading ◀──events── at rest ──an action──▶ busy ──▶ reading ──▶ at rest
 *        └────── an action makes it stale ────────▶┘
 */
export function createRoomManagement({ accountId, roomId, isSignedIn, client }: Options) {
  const store = createStore<RoomManagementState>()(() => ({
    ...NOTHING,
    invite: null,
    loading: true,
    inviting: false,
    busy: null,
    failure: null,
  }));
  const { getState, setState } = store;
  let end: (() => void) | undefined;
  const isCurrent = () => !!end && isSignedIn();
  const readings = currentOnly(isCurrent);
  const invitations = currentOnly(isCurrent);
  let isReading = false;
  /** Something has changed since the newest reading began. */
  let isOutdated = false;

  const may = ({ room, members } = getState() as Loaded) =>
    resolveDesktopRoomPermissions(accountId, room, members);

  async function read(): Promise<Loaded> {
    const [{ room }, members] = await Promise.all([
      client.getRoom(roomId),
      client.listMembers(roomId),
    ]);
    const { canManage } = may({ room, members, requests: [] });
    return {
      room,
      members,
      requests: canManage ? await client.listPendingJoinRequests(roomId) : [],
    };
  }

  /** After a failure what is shown stays, unless the room has gone. */
  async function show(failure: 'load' | 'action'): Promise<void> {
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
        invite: held.room?.joinPolicy === loaded.room?.joinPolicy ? held.invite : null,
        failure: held.failure === 'action' ? held.failure : null,
      }));
    } catch (error) {
      if (!isWanted()) return;
      isReading = false;
      const gone = { ...NOTHING, invite: null, failure: 'unavailable' } as const;
      setState({ loading: false, ...(isUnavailable(error) ? gone : { failure }) });
    }
  }

  /** What is told during a reading or a change leads to one more reading, after it. */
  async function refresh(): Promise<void> {
    isOutdated = true;
    if (isReading || getState().busy || !isCurrent()) return;
    setState({ loading: true });
    await show('load');
    if (isOutdated) await refresh();
  }

  /** Gives whether the host has done it. */
  async function run(busy: string, act: () => Promise<unknown>, { leaves, isMade }: Change = {}) {
    if (getState().busy || !isCurrent()) return false;
    // A reading on its way may have looked before the change.
    const isWanted = readings.begin();
    isReading = false;
    setState({ busy, loading: false, failure: null });
    let isDone = true;
    let mayBeDone = false;
    await act().catch((error) => {
      isDone = false;
      mayBeDone = !!isMade && !isDenied(error);
    });
    if (!isWanted()) return false;
    // What was refused can be corrected during the reading that follows.
    if (!isDone && !mayBeDone) setState({ busy: null, failure: 'action' });
    if (!(isDone && leaves)) await show(isDone ? 'load' : 'action');
    if (!isCurrent()) return false;
    if (mayBeDone) {
      isDone = !!isMade?.(getState());
      if (!isDone) setState(({ failure }) => ({ busy: null, failure: failure ?? 'action' }));
    }
    if (isDone) setState({ busy: null });
    if (isOutdated) void refresh();
    return isDone;
  }

  function clearFailure(): void {
    if (isCurrent() && !getState().busy) setState({ failure: null });
  }

  const manage = async (busy: string, act: () => Promise<unknown>, change?: Change) =>
    may().canManage && run(busy, act, change);

  const updating = (changes: RoomChanges): [() => Promise<unknown>, Change] => [
    () => client.updateRoom(roomId, changes),
    { isMade: ({ room }) => isRoomChanged(room, changes) },
  ];

  return {
    ...readable(store),

    /** Asked for by a person: it also takes away what is said of an earlier failure. */
    async reload(): Promise<void> {
      clearFailure();
      await refresh();
    },

    clearFailure,

    /** The link that is held stays on show meanwhile. A closed room has none. */
    async loadInvite(): Promise<void> {
      const { room } = getState();
      if (!isCurrent() || !room || room.joinPolicy === 'closed' || !may().canViewInvite) return;
      const isWanted = invitations.begin();
      setState({ inviting: true });
      const invite = await client.getInviteLink(roomId).catch(() => null);
      if (isWanted()) setState({ inviting: false, ...(invite && { invite }) });
    },

    async rename(typed: string): Promise<boolean> {
      const name = typed.trim();
      const mayRename = !!may().ownMembership && getState().room?.status === 'active';
      return !!name && mayRename && run('rename', ...updating({ name }));
    },

    setJoinPolicy: (joinPolicy: RoomJoinPolicy): Promise<boolean> =>
      manage('joinPolicy', ...updating({ joinPolicy })),

    setAgentLimit: async (maxAgentsPerMember: number): Promise<boolean> =>
      AGENT_LIMIT_CHOICES.some((choice) => choice === maxAgentsPerMember) &&
      manage('agentLimit', ...updating({ maxAgentsPerMember })),

    resetInvite: (): Promise<boolean> =>
      manage('resetInvite', async () => {
        invitations.cancel();
        setState({ inviting: false });
        const invite = await client.resetInviteLink(roomId);
        if (isCurrent()) setState({ invite });
      }),

    async removeMember(membershipId: string): Promise<boolean> {
      const { members } = getState();
      const member = members.find(({ id }) => id === membershipId);
      const mayGo = !!member && member.role !== 'owner' && member !== may().ownMembership;
      const remove = () => client.removeMember(roomId, membershipId);
      const isMade = (now: Loaded) => !now.members.some(({ id }) => id === membershipId);
      return mayGo && manage('removeMember', remove, { isMade });
    },

    review: async (requestId: string, decision: 'approve' | 'reject'): Promise<boolean> =>
      getState().requests.some(({ id }) => id === requestId) &&
      manage('review', () => client.reviewJoinRequest(roomId, requestId, decision), {
        isMade: ({ requests }) => !requests.some(({ id }) => id === requestId),
      }),

    leave: async (): Promise<boolean> =>
      may().canLeave &&
      run('leave', () => client.leaveRoom(roomId), {
        leaves: true,
        isMade: ({ room }) => !room || hasLeftRoom(room),
      }),

    deleteRecord: async (): Promise<boolean> =>
      !!getState().room &&
      may().canDeleteRecord &&
      run('deleteRecord', () => client.deleteRoomRecord(roomId), { leaves: true }),

    dissolve: (): Promise<boolean> =>
      manage('dissolve', () => client.deleteRoom(roomId), {
        leaves: true,
        isMade: ({ room }) => room?.status !== 'active',
      }),

    start(): void {
      const unsubscribe = subscribeRoomEvents((event) => {
        if (concerns(event, roomId)) void refresh();
      });
      end = endAll(unsubscribe, readings.cancel, invitations.cancel);
      void refresh();
    },

    stop(): void {
      end?.();
      end = undefined;
      isReading = false;
      setState({ busy: null, inviting: false });
    },
  };
}

export type RoomManagement = ReturnType<typeof createRoomManagement>;
