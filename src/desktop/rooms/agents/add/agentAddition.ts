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

export interface AgentAdditionState {
  /** What was sent, in the order of selection. Empty until then, and never changed afterwards. */
  sent: readonly RoomAgentChoice[];
  busy: boolean;
  result: DesktopRoomAgentAddResult | null;
  /** Why not all are in yet, as a short code. */
  error: string | null;
}

interface Ports {
  add: typeof addDesktopRoomAgents;
  isCurrent(): boolean;
}

export const isAdditionDone = ({ result }: AgentAdditionState): boolean =>
  result?.pendingAgentIds.length === 0;

/** How far an addition has brought the selection that it was made of. */
export const progressOf = ({ sent, result }: AgentAdditionState) => ({
  sent: sent.length > 0 ? sent : undefined,
  addedIds: result?.completed.map(({ agentIdentityId }) => agentIdentityId),
});

/**
 * One selection of agents on its way into a room. It can end half done, so it outlives its screen:
 *
 *     open ──submit──▶ busy ──all are in──▶ done
 *                      ▲  │
 *                 retry│  ▼ the rest is pending, or nobody knows
 *                     failed          (a retry sends the very same request)
 *                         └─ "blocked": no retry
 */
function createAgentAddition(roomId: string, { add, isCurrent }: Ports) {
  const store = createStore<AgentAdditionState>()(() => ({
    sent: [],
    busy: false,
    result: null,
    error: null,
  }));
  const { getState, setState } = store;
  let request: DesktopRoomAgentAddRequest | null = null;

  async function run(): Promise<void> {
    const { busy, result } = getState();
    const isOver = isAdditionDone(getState()) || result?.failure?.recovery === 'blocked';
    if (!request || busy || isOver || !isCurrent()) return;
    setState({ busy: true, error: null });
    const answer = await add(request).then(
      (result) => ({ result, error: result.failure?.code ?? null }),
      (error) => ({ error: errorMessage(error) || UNKNOWN_RESULT }),
    );
    if (isCurrent()) setState({ ...answer, busy: false });
  }

  return {
    ...readable(store),
    retry: run,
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

/** The additions of the signed-in account, by their rooms. */
export function createAgentAdditions(add: typeof addDesktopRoomAgents) {
  const additions = new Map<string, AgentAddition>();
  useAuthStore.subscribe(({ user }, before) => {
    if (user?.id !== before.user?.id) additions.clear();
  });
  return {
    get(roomId: string): AgentAddition {
      const known = additions.get(roomId);
      if (known) return known;
      const isCurrent = () => additions.get(roomId) === addition;
      const addition = createAgentAddition(roomId, { add, isCurrent });
      additions.set(roomId, addition);
      return addition;
    },

    /** The room takes a new selection once all of the former one are in. */
    release(roomId: string): void {
      const addition = additions.get(roomId);
      if (addition && isAdditionDone(addition.getState())) additions.delete(roomId);
    },
  };
}

export const agentAdditions = createAgentAdditions(addDesktopRoomAgents);
