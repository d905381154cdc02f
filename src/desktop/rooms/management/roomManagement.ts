/*
 * Offers the changes to one room on top of `createManagedRoom`, which holds the state and runs a
 * change. An action first checks the rights against the current state, then hands its request to
 * `change` under a name that marks the room as busy. Actions for the owner go through `manage`,
 * which also reports lost rights. The invitation's link is loaded separately, so it has its own
 * guard against late answers. Call `start` before use and `stop` at the end.
 */
import { currentOnly } from '@/model/async/currentOnly';
import type { RoomJoinApplication, RoomJoinPolicy } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import { changeAndEndWork } from '@/rooms/agents/workInRoom';
import { changeAndEndWorkOfOwnAgents, readWorkOfOwnAgents } from '@/rooms/agents/workOfOwnAgents';
import { reviewRequest } from '@/rooms/approvals/reviewRequest';
import { isRemovable } from '@/rooms/members/memberRemoval';
import { AGENT_LIMIT_CHOICES } from '@/rooms/roomLimits';
import { resolveDesktopRoomPermissions } from '@/rooms/roomPermissions';
import { tell } from '@/ui/status/tell';
import { createManagedRoom, type ManagedRoomOptions } from './managedRoom';

/**
 * All changes that a person can make to a room. Each function checks the person's rights, and returns
 * whether the change was made.
 */
export function createRoomManagement(options: ManagedRoomOptions) {
  const { accountId, roomId, client } = options;
  const managed = createManagedRoom(options);
  const { isCurrent, change } = managed;
  const { getState, setState } = managed.store;
  // Separate from the guard of the room's reads, so that a reload of the room does not discard a
  // link that is still loading.
  const invitations = currentOnly(isCurrent);

  // Worked out anew at each call, because a reload may change the role or the room's status at any
  // time.
  function permissions() {
    const { room, members } = getState();
    return resolveDesktopRoomPermissions(accountId, room, members);
  }

  /**
   * Returns whether the person has the owner's rights. Shows a failure if they have lost these
   * rights since the confirmation dialog opened.
   */
  function checkCanManage(): boolean {
    const { canManage } = permissions();
    // In a room that is no longer active, or is not loaded, missing rights are no news to the
    // person, so no failure is set.
    const isLost = !canManage && getState().room?.status === 'active';
    if (isLost && isCurrent()) setState({ failure: 'failure_forbidden' });
    return canManage;
  }

  // Takes the same arguments as `change`, but returns false without sending anything if the rights
  // are missing.
  const manage: typeof change = async (...args) => checkCanManage() && change(...args);

  // Passes the function that reads the members instead of the known list, so that agents added
  // meanwhile are included and their work ends too.
  const leaveBy = (request: () => Promise<void>) => () =>
    changeAndEndWorkOfOwnAgents(roomId, client.listMembers, request);

  // A running change keeps its state, and 'unavailable' stays until a read succeeds, because it
  // describes the room and not a single action.
  function clearFailure(): void {
    const { busy, failure } = getState();
    if (isCurrent() && !busy && failure !== 'unavailable') setState({ failure: null });
  }

  /** Loads the invitation's link. A known link stays visible meanwhile. A closed room has no link. */
  async function loadInvite(): Promise<void> {
    const { room } = getState();
    if (!isCurrent() || !room || room.joinPolicy === 'closed' || !permissions().canViewInvite)
      return;
    const isWanted = invitations.begin();
    setState({ inviting: true });
    // A failure becomes null, which adds no `invite` below. A link known before therefore
    // survives, while `inviting` ends in both cases.
    const invite = await client.getInviteLink(roomId).catch(() => null);
    if (isWanted()) setState({ inviting: false, ...(invite && { invite }) });
  }

  return {
    ...readable(managed.store),

    /** Reads the room again at the person's request. This also clears an earlier failure. */
    async reload(): Promise<void> {
      clearFailure();
      await managed.refresh();
    },

    clearFailure,

    loadInvite,

    rename: async (name: string): Promise<boolean> =>
      permissions().canRename && change('rename', () => client.updateRoom(roomId, { name })),

    setJoinPolicy: (joinPolicy: RoomJoinPolicy): Promise<boolean> =>
      manage('joinPolicy', () => client.updateRoom(roomId, { joinPolicy })),

    // The number is checked before the rights, so an invalid one returns false without showing a
    // failure.
    setAgentLimit: async (maxAgentsPerMember: number): Promise<boolean> =>
      AGENT_LIMIT_CHOICES.some((choice) => choice === maxAgentsPerMember) &&
      manage('agentLimit', () => client.updateRoom(roomId, { maxAgentsPerMember })),

    resetInvite: (): Promise<boolean> =>
      manage('resetInvite', async () => {
        // Has to come before the request. Otherwise, a load that is still running could put the
        // old link back.
        invitations.cancel();
        // The known link may stop working, even if no answer arrives.
        setState({ inviting: false, invite: null });
        try {
          const invite = await client.resetInviteLink(roomId);
          if (isCurrent()) setState({ invite });
        } catch (error) {
          // Not awaited, so the refusal is reported at once. The error is thrown on, because
          // `change` would otherwise count the reset as made.
          void loadInvite();
          throw error;
        }
      }),

    async removeMember(membershipId: string): Promise<boolean> {
      const member = getState().members.find(({ id }) => id === membershipId);
      // A member who is no longer listed ends this first, without a failure about lost rights.
      if (!member || !checkCanManage() || !isRemovable(member)) return false;
      return change('removeMember', () =>
        changeAndEndWork([member], () => client.removeMember(roomId, membershipId)),
      );
    },

    review: (request: RoomJoinApplication, decision: 'approve' | 'reject'): Promise<boolean> =>
      manage('review', async () => {
        // Gives a message if the request was settled differently, for example approved on the
        // phone before it was rejected here. The review still counts as done.
        const otherResult = await reviewRequest(client, roomId, request, decision);
        if (otherResult && isCurrent()) tell(otherResult);
      }),

    /** What the question before `leave` and `dissolve` has to name. */
    readOpenWork: () => readWorkOfOwnAgents(roomId, client.listMembers),

    leave: async (): Promise<boolean> =>
      permissions().canLeave &&
      change(
        'leave',
        leaveBy(() => client.leaveRoom(roomId)),
        { leaves: true },
      ),

    deleteRecord: async (): Promise<boolean> =>
      permissions().canDeleteRecord &&
      change('deleteRecord', () => client.deleteRoomRecord(roomId), { leaves: true }),

    dissolve: (): Promise<boolean> =>
      manage(
        'dissolve',
        leaveBy(() => client.deleteRoom(roomId)),
        { leaves: true },
      ),

    start: managed.start,

    // Ends only the loading of the link and the managed room. A change already sent goes on, and
    // its failure can still be told.
    stop(): void {
      invitations.cancel();
      managed.stop();
    },
  };
}

export type RoomManagement = ReturnType<typeof createRoomManagement>;
