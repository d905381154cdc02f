import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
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
  changeFailed: boolean;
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
  const fresh = { member: null, loadFailed: false, pending: null, changeFailed: false };
  const store = createStore<ModePickerState>()(() => fresh);
  const { getState, setState } = store;
  const requests = currentOnly(ports.isSignedIn);

  async function load(): Promise<void> {
    const isWanted = requests.begin();
    setState(fresh);
    const members = await ports.rooms.listMembers(roomId).catch(() => []);
    const member = ownAgentsOf(members, ports.accountId).find(
      (own) =>
        own.agentIdentityId === agentIdentityId && own.ownBinding?.kivoSessionId === sessionId,
    );
    if (isWanted()) setState(member ? { member } : { loadFailed: true });
  }

  return {
    ...readable(store),
    load,

    async choose(activationMode: RoomActivationMode): Promise<void> {
      const { member, pending } = getState();
      if (!member || pending || member.ownBinding?.activationMode === activationMode) return;
      if (!ports.isSignedIn() || !canChangeRoomAgentMode(member, ports.accountId)) return;
      const isWanted = requests.begin();
      setState({ pending: activationMode, changeFailed: false });
      const patch = await ports.rooms
        .updateAgentMode(roomId, member.id, { activationMode })
        .catch(() => null);
      if (!isWanted()) return;
      setState({
        pending: null,
        ...(patch ? { member: applyRoomAgentMode(member, patch) } : { changeFailed: true }),
      });
      if (patch) publishMembershipNotice(roomId, member.id);
    },

    start: load,
    stop: requests.cancel,
  };
}
