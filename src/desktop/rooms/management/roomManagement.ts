import { currentOnly } from '@/model/async/currentOnly';
import type { RoomJoinApplication, RoomJoinPolicy } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import { isRemovable } from '@/rooms/members/memberRemoval';
import { AGENT_LIMIT_CHOICES } from '@/rooms/roomLimits';
import { resolveDesktopRoomPermissions } from '@/rooms/roomPermissions';
import {
  dissolveRoom,
  leaveRoom,
  removeRoomMember,
  resetInvitation,
  reviewJoinRequest,
  updateRoom,
} from '@/rooms/settings/roomChanges';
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
  const invitations = currentOnly(isCurrent);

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
    const isLost = !canManage && getState().room?.status === 'active';
    if (isLost && isCurrent()) setState({ failure: 'failure_forbidden' });
    return canManage;
  }

  const manage: typeof change = async (...args) => checkCanManage() && change(...args);

  function clearFailure(): void {
    const { busy, failure } = getState();
    if (isCurrent() && !busy && failure !== 'unavailable') setState({ failure: null });
  }

  return {
    ...readable(managed.store),

    /** Reads the room again at the person's request. This also clears an earlier failure. */
    async reload(): Promise<void> {
      clearFailure();
      await managed.refresh();
    },

    clearFailure,

    /** Loads the invitation's link. A known link stays visible meanwhile. A closed room has no link. */
    async loadInvite(): Promise<void> {
      const { room } = getState();
      if (!isCurrent() || !room || room.joinPolicy === 'closed' || !permissions().canViewInvite)
        return;
      const isWanted = invitations.begin();
      setState({ inviting: true });
      const invite = await client.getInviteLink(roomId).catch(() => null);
      if (isWanted()) setState({ inviting: false, ...(invite && { invite }) });
    },

    rename: async (name: string): Promise<boolean> =>
      permissions().canRename && change('rename', () => updateRoom(client, roomId, { name })),

    setJoinPolicy: (joinPolicy: RoomJoinPolicy): Promise<boolean> =>
      manage('joinPolicy', () => updateRoom(client, roomId, { joinPolicy })),

    setAgentLimit: async (maxAgentsPerMember: number): Promise<boolean> =>
      AGENT_LIMIT_CHOICES.some((choice) => choice === maxAgentsPerMember) &&
      manage('agentLimit', () => updateRoom(client, roomId, { maxAgentsPerMember })),

    resetInvite: (): Promise<boolean> =>
      manage('resetInvite', async () => {
        invitations.cancel();
        setState({ inviting: false });
        const invite = await resetInvitation(client, roomId, getState().invite);
        if (isCurrent()) setState({ invite });
      }),

    async removeMember(membershipId: string): Promise<boolean> {
      const member = getState().members.find(({ id }) => id === membershipId);
      const remove = () => removeRoomMember(client, roomId, membershipId);
      return !!member && checkCanManage() && isRemovable(member) && change('removeMember', remove);
    },

    review: async (
      request: RoomJoinApplication,
      decision: 'approve' | 'reject',
    ): Promise<boolean> =>
      // The rights are checked first. Without them no requests are listed, and this request would
      // seem to be gone.
      checkCanManage() &&
      getState().requests.some(({ id }) => id === request.id) &&
      change('review', () => reviewJoinRequest(client, roomId, request, decision)),

    leave: async (): Promise<boolean> =>
      permissions().canLeave && change('leave', () => leaveRoom(client, roomId), { leaves: true }),

    deleteRecord: async (): Promise<boolean> =>
      permissions().canDeleteRecord &&
      change('deleteRecord', () => client.deleteRoomRecord(roomId), { leaves: true }),

    dissolve: (): Promise<boolean> =>
      manage('dissolve', () => dissolveRoom(client, roomId), { leaves: true }),

    start: managed.start,

    stop(): void {
      invitations.cancel();
      managed.stop();
    },
  };
}

export type RoomManagement = ReturnType<typeof createRoomManagement>;
