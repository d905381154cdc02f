import { createStore } from 'zustand/vanilla';
import type {
  DesktopRoomAgentAddRequest,
  DesktopRoomAgentAddResult,
} from '@/desktop/rooms/agents/desktopRoomAgentPort';
import { addDesktopRoomAgents } from '@/desktop/rooms/agents/desktopRoomAgentPort';
import { errorMessage } from '@/model/failure/errorMessage';
import { readable } from '@/model/screen/screenModel';
import { randomUUID } from '@/platform/crypto';
import type { RoomAgentChoice } from '@/rooms/agents/add/agentSelection';
import { UNKNOWN_RESULT } from '@/rooms/agents/managedBinding';
import { useAuthStore } from '@/service/sign-in/authStore';
import { tell } from '@/ui/status/tell';

export interface AgentAdditionState {
  /** The agents that every attempt sends, in the order of selection. Empty before the first attempt. */
  sent: readonly RoomAgentChoice[];
  busy: boolean;
  result: DesktopRoomAgentAddResult | null;
  /** Why some agents have not been added yet, as an error code. */
  error: string | null;
}

interface Ports {
  add: typeof addDesktopRoomAgents;
  isCurrent(): boolean;
  /** Called if the request has ended while the page of the addition was not in front. */
  onEndedUnseen(): void;
}

/** The text that says why some agents have not been added yet, or null. */
export function additionFailure({ error, result }: AgentAdditionState) {
  if (!error) return null;
  if (error === 'room_agent_projection_pending') return error;
  return result?.failure?.recovery === 'retry'
    ? 'spaces_manage_action_failed'
    : 'room_agent_result_unknown';
}

export const isAdditionDone = ({ result }: AgentAdditionState): boolean =>
  result?.pendingAgentIds.length === 0;

/** The part of an addition's state that the list of selectable agents shows. */
export const progressOf = ({ sent, result }: AgentAdditionState) => ({
  sent: sent.length > 0 ? sent : undefined,
  addedIds: result?.completed.map(({ agentIdentityId }) => agentIdentityId),
});

/**
 * Adds the selected agents to a room. Some of them may fail, so the state is kept when the
 * screen closes:
 *
 *     open ──submit──▶ busy ──all agents are in──▶ done
 *                      ▲  │
 *                 retry│  ▼ some agents are missing, or the outcome is unknown
 *                     failed          (a retry sends the same request again)
 *                         └─ "blocked": no retry
 */
function createAgentAddition(roomId: string, { add, isCurrent, onEndedUnseen }: Ports) {
  const store = createStore<AgentAdditionState>()(() => ({
    sent: [],
    busy: false,
    result: null,
    error: null,
  }));
  const { getState, setState } = store;
  let request: DesktopRoomAgentAddRequest | null = null;
  let isInFront = false;

  async function run(): Promise<void> {
    const { busy, result } = getState();
    const isOver = isAdditionDone(getState()) || result?.failure?.recovery === 'blocked';
    if (!request || busy || isOver || !isCurrent()) return;
    setState({ busy: true, error: null });
    const answer = await add(request).then(
      (result) => ({ result, error: result.failure?.code ?? null }),
      (error) => ({ error: errorMessage(error) || UNKNOWN_RESULT }),
    );
    if (!isCurrent()) return;
    setState({ ...answer, busy: false });
    if (!isInFront) onEndedUnseen();
  }

  return {
    ...readable(store),
    retry: run,
    /** Called when the page comes to the front. The returned function is called when it is left. */
    focus(): () => void {
      isInFront = true;
      return () => {
        isInFront = false;
      };
    },
    async submit(agents: readonly RoomAgentChoice[]): Promise<void> {
      if (request || agents.length === 0 || !isCurrent()) return;
      const sent = agents.map((agent) => ({ ...agent }));
      request = { operationId: randomUUID(), roomId, agents: sent };
      setState({ sent });
      await run();
    },
  };
}

export type AgentAddition = ReturnType<typeof createAgentAddition>;

/** The additions of the signed-in account, by room. `tellFailure` is called if the page is not in front. */
export function createAgentAdditions(
  add: typeof addDesktopRoomAgents,
  tellFailure: (failure: NonNullable<ReturnType<typeof additionFailure>>) => void,
) {
  const additions = new Map<string, AgentAddition>();
  useAuthStore.subscribe(({ user }, before) => {
    if (user?.id !== before.user?.id) additions.clear();
  });

  /** Deletes a finished addition, so that other agents can be selected for the room. */
  function release(roomId: string): void {
    const addition = additions.get(roomId);
    if (addition && isAdditionDone(addition.getState())) additions.delete(roomId);
  }

  return {
    release,
    get(roomId: string): AgentAddition {
      const known = additions.get(roomId);
      if (known) return known;
      const addition = createAgentAddition(roomId, {
        add,
        isCurrent: () => additions.get(roomId) === addition,
        onEndedUnseen() {
          release(roomId);
          const failure = additionFailure(addition.getState());
          if (failure) tellFailure(failure);
        },
      });
      additions.set(roomId, addition);
      return addition;
    },
  };
}

export const agentAdditions = createAgentAdditions(addDesktopRoomAgents, (failure) =>
  tell(failure, 'spaces_add_agent'),
);
