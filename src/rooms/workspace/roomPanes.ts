import { keptIfEqual } from '@/model/value/deepEqual';
import type { RoomWorkspaceAgent } from './roomWorkspacePages';

export interface RoomPanes {
  /** The agents that have a page, in the order of the pages. */
  agents: RoomWorkspaceAgent[];
  /** The session of the selected private chat. Null if the group conversation is selected. */
  activeSessionId: string | null;
  /**
   * The agent whose private chat is open, or was open last. At first, this is the first agent. Null if
   * there are no agents, and while the agent of `activeSessionId` is not loaded yet.
   */
  lastAgent: RoomWorkspaceAgent | null;
}

interface LoadedAgents {
  /** The person's agents that are in the room. */
  present: RoomWorkspaceAgent[];
  /** False if `present` is an old stored copy. */
  hasAsked: boolean;
  /** Whether a private chat is shown beside the group conversation. */
  isSideBySide: boolean;
  /** Whether the page of `lastAgent` closes if the agent was removed. */
  closesRemoved?: boolean;
}

/** A restarted agent has another session. An agent that was removed and added again has another membership. */
export const findSameAgent = (
  agents: readonly RoomWorkspaceAgent[],
  { membershipId, agentIdentityId }: RoomWorkspaceAgent,
): RoomWorkspaceAgent | undefined =>
  agents.find((agent) => agent.membershipId === membershipId) ??
  agents.find((agent) => agentIdentityId && agent.agentIdentityId === agentIdentityId);

/**
 * Decides which private chat is open after the room's agents have changed.
 *
 * The person may be typing, and what they type is meant for the agent that they see. So an open chat follows
 * its agent and never changes to another one. If the agent was removed, its page stays until the person
 * leaves or closes it, except with `closesRemoved`.
 */
export function followAgents(panes: RoomPanes, loaded: LoadedAgents): RoomPanes {
  const { activeSessionId, lastAgent } = panes;
  const { present, hasAsked, isSideBySide, closesRemoved } = loaded;
  const isVisible = activeSessionId !== null || isSideBySide;
  const removed =
    lastAgent && isVisible && !closesRemoved ? { ...lastAgent, isRemoved: true } : undefined;
  const open = lastAgent
    ? (findSameAgent(present, lastAgent) ?? removed)
    : present.find(({ sessionId }) => sessionId === activeSessionId);
  const isOpen = ({ sessionId }: RoomWorkspaceAgent) => sessionId === open?.sessionId;

  // The page of a removed agent keeps its place among the others.
  const place = panes.agents.findIndex(isOpen);
  const agents = keptIfEqual(
    panes.agents,
    open?.isRemoved ? [...present.slice(0, place), open, ...present.slice(place)] : present,
  );
  // The selected agent may be missing in a stored copy, and is then awaited until the service has answered.
  if (!open && activeSessionId && !hasAsked) return { agents, activeSessionId, lastAgent: null };
  return {
    agents,
    activeSessionId: activeSessionId && (open?.sessionId ?? null),
    lastAgent: agents.find(isOpen) ?? agents[0] ?? null,
  };
}

/** Selects the private chat with this session, or the group conversation. */
export function selectPane(panes: RoomPanes, activeSessionId: string | null): RoomPanes {
  const { agents, lastAgent } = panes;
  if (activeSessionId === null) return { agents, activeSessionId, lastAgent };
  const selected = agents.find(({ sessionId }) => sessionId === activeSessionId) ?? null;
  return { agents, activeSessionId, lastAgent: selected };
}

/** Closes the private chat that is open, and shows the group conversation. */
export const closePane = ({ agents }: RoomPanes): RoomPanes => ({
  agents,
  activeSessionId: null,
  lastAgent: null,
});
