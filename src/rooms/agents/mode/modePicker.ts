/*
 * Holds the state behind a picker that changes the work mode of one agent in one room. Loading
 * finds the member by agent and session, and choosing sends the new mode for that member and
 * merges the answer into it. Both take an isWanted check from the same request guard and drop
 * their result when it says no. A choice has no effect until a load has found the member.
 */
import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { failureKey } from '@/model/failure/unconfirmedChange';
import type { RoomActivationMode, RoomMember } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import { publishMembershipNotice } from '@/rooms/agents/membershipNotice';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { ownAgentsOf } from '@/rooms/roomMemberRules';
import { applyRoomAgentMode, canChangeRoomAgentMode } from './workModes';

interface ModePickerState {
  member: RoomMember | null;
  loadFailed: boolean;
  pending: RoomActivationMode | null;
  /** Why the last choice may not be saved. */
  failure: 'spaces_agent_mode_update_failed' | 'failure_unconfirmed' | null;
}

interface Target {
  roomId: string;
  agentIdentityId: string;
  sessionId: string;
}

/**
 * The model of the picker for the work mode. The picker loads the current mode when it opens, so it doesn't
 * check again before saving whether another device has changed the mode.
 */
export function createModePicker(ports: RoomAgentPorts, target: Target) {
  const { roomId, agentIdentityId, sessionId } = target;
  const fresh = { member: null, loadFailed: false, pending: null, failure: null };
  const store = createStore<ModePickerState>()(() => fresh);
  const { getState, setState } = store;
  const requests = currentOnly(ports.isSignedIn);

  async function load(): Promise<void> {
    const isWanted = requests.begin();
    setState(fresh);
    // A failed request becomes an empty list, so it ends in loadFailed just like an agent that
    // isn't in the room.
    const members = await ports.rooms.listMembers(roomId).catch(() => []);
    const member = ownAgentsOf(members, ports.accountId).find(
      (own) =>
        own.agentIdentityId === agentIdentityId && own.ownBinding?.kivoSessionId === sessionId,
    );
    // setState merges, and the reset to fresh above has already cleared the other fields, so
    // naming one field is enough here.
    if (isWanted()) setState(member ? { member } : { loadFailed: true });
  }

  return {
    ...readable(store),
    load,

    async choose(activationMode: RoomActivationMode): Promise<void> {
      const { member, pending } = getState();
      // One choice at a time: while 'paused' is pending, a tap on 'mention_only' is ignored, not
      // queued. Choosing the mode that is already set sends nothing.
      if (!member || pending || member.ownBinding?.activationMode === activationMode) return;
      if (!ports.isSignedIn() || !canChangeRoomAgentMode(member, ports.accountId)) return;
      const isWanted = requests.begin();
      setState({ pending: activationMode, failure: null });
      try {
        const patch = await ports.rooms.updateAgentMode(roomId, member.id, { activationMode });
        if (!isWanted()) return;
        setState({ pending: null, member: applyRoomAgentMode(member, patch) });
        publishMembershipNotice(roomId, member.id);
      } catch (error) {
        const failure = failureKey(error, 'spaces_agent_mode_update_failed');
        // The member is left as it was, so the picker goes on showing the mode from before the
        // choice.
        if (isWanted()) setState({ pending: null, failure });
      }
    },

    start: load,
    stop: requests.cancel,
  };
}
