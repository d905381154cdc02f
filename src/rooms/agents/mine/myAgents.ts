import { createStore } from 'zustand/vanilla';
import type { OpenWork } from '@/chat/ending/conversationEnd';
import type { RoomMember } from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import { removeRoomAgent } from '@/rooms/agents/removeRoomAgent';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { changeAndEndWork, readWorkInRoom } from '@/rooms/agents/workInRoom';
import { ownAgentsOf } from '@/rooms/roomMemberRules';
import { type ChangeFailure, changeFailure } from '@/rooms/settings/changeFailure';

interface MyAgentsInputs {
  members: readonly RoomMember[];
  editable: boolean;
  onMembersUpdated(members: RoomMember[]): void;
}

interface Dialogs {
  confirm(agent: RoomMember, openWork: OpenWork): Promise<boolean>;
  onFailed(failure: ChangeFailure): void;
}

/** Removes the user's own agents from a room, one at a time. */
export function createMyAgents(
  ports: RoomAgentPorts,
  roomId: string,
  inputs: () => MyAgentsInputs,
  dialogs: Dialogs,
) {
  const store = createStore<{ removingId: string | null }>()(() => ({ removingId: null }));
  let isShown = false;
  let isAsking = false;
  const isCurrent = () => isShown && ports.isSignedIn();

  /**
   * Whether the agent is still as it was when the confirmation dialog opened. Meanwhile it may have
   * got another session, or the room may have been dissolved.
   */
  const isUnchanged = (agent: RoomMember) =>
    inputs().editable &&
    ownAgentsOf(inputs().members, ports.accountId).some(
      ({ id, agentIdentityId, ownBinding }) =>
        id === agent.id &&
        agentIdentityId === agent.agentIdentityId &&
        ownBinding?.kivoSessionId === agent.ownBinding?.kivoSessionId,
    );

  return {
    ...readable(store),

    async remove(agent: RoomMember): Promise<void> {
      if (isAsking || store.getState().removingId) return;
      isAsking = true;
      const sessionId = agent.ownBinding?.kivoSessionId;
      const openWork = await readWorkInRoom([agent]);
      const isConfirmed = await dialogs.confirm(agent, openWork);
      isAsking = false;
      // The page may have closed while the question was open. The answer counts all the same.
      if (!isConfirmed || !ports.isSignedIn() || !isUnchanged(agent)) return;

      store.setState({ removingId: agent.id });
      try {
        const removal = {
          roomId,
          membershipId: agent.id,
          agentId: agent.agentIdentityId,
          sessionId,
        };
        await changeAndEndWork([agent], () => removeRoomAgent(ports, removal));
        const { members, onMembersUpdated } = inputs();
        if (isCurrent()) onMembersUpdated(members.filter(({ id }) => id !== agent.id));
      } catch (error) {
        if (ports.isSignedIn()) dialogs.onFailed(changeFailure(error));
      }
      store.setState({ removingId: null });
    },

    start(): void {
      isShown = true;
    },
    stop(): void {
      isShown = false;
    },
  };
}
