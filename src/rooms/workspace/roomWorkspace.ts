import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { orHeld } from '@/model/value/deepEqual';
import { isChatSessionDeleted } from '@/storage/documents/chatOutbound';
import { keepDraftForNextSession } from '@/sync/outbound/keepDraftForNextSession';
import { resolveScopedAgentIdentity } from './roomAgentScope';
import type { RoomWorkspaceData, RoomWorkspaceLoader } from './roomWorkspaceLoader';
import {
  getRoomWorkspaceAgents,
  getRoomWorkspaceSessionIdAtPage,
  type RoomWorkspaceAgent,
} from './roomWorkspacePages';

/** How a workspace was opened. With a `scoped…` parameter, only that agent has a page. */
export interface RoomWorkspaceEntrance {
  initialAgentSessionId?: string;
  scopedAgentSessionId?: string;
  scopedAgentIdentityId?: string;
}

export interface RoomWorkspaceState extends RoomWorkspaceData {
  /** The agents that have a page, in the order of the pages. */
  agents: RoomWorkspaceAgent[];
  /** Null on the group's page. Until the service has answered, it may have no agent. */
  activeSessionId: string | null;
  activeAgent: RoomWorkspaceAgent | null;
}

/**
 * A room with its pages: first the group conversation, then one page for each of the user's agents.
 * A restarted agent gets another session, so the open page and the restriction to one agent follow
 * the agent's identity.
 */
export function createRoomWorkspace(
  accountId: string,
  data: RoomWorkspaceLoader,
  entrance: RoomWorkspaceEntrance,
) {
  const { scopedAgentSessionId, scopedAgentIdentityId } = entrance;
  const shown = createStore<RoomWorkspaceState>(() => ({
    ...data.getState(),
    agents: [],
    activeSessionId: entrance.initialAgentSessionId || null,
    activeAgent: null,
  }));
  let scopedIdentity = scopedAgentIdentityId || null;

  function agentsWithPage({ members }: RoomWorkspaceData): RoomWorkspaceAgent[] {
    const all = getRoomWorkspaceAgents(members, accountId);
    if (!scopedAgentSessionId && !scopedAgentIdentityId) return all;
    scopedIdentity = resolveScopedAgentIdentity(all, scopedAgentSessionId, scopedIdentity);
    return all.filter(({ agentIdentityId, sessionId }) =>
      scopedIdentity ? agentIdentityId === scopedIdentity : sessionId === scopedAgentSessionId,
    );
  }

  /** Keeps unsent text when an agent gets a new session: the old one is about to be deleted. */
  function passWordsOn(from: RoomWorkspaceAgent[], to: RoomWorkspaceAgent[]): void {
    for (const { membershipId, sessionId } of from) {
      const next = to.find((agent) => agent.membershipId === membershipId)?.sessionId;
      if (next && next !== sessionId && !isChatSessionDeleted(next))
        keepDraftForNextSession(accountId, sessionId);
    }
  }

  function select(wanted: string | null): void {
    const held = shown.getState();
    const loaded = data.getState();
    const agents = orHeld(held.agents, agentsWithPage(loaded));
    passWordsOn(held.agents, agents);
    const lastIdentity = wanted && held.activeAgent?.agentIdentityId;
    const activeAgent =
      agents.find(({ sessionId }) => sessionId === wanted) ??
      agents.find(({ agentIdentityId }) => lastIdentity && agentIdentityId === lastIdentity) ??
      null;
    // The stored members may not have the wanted agent yet. Keep its session until the service has
    // answered.
    const activeSessionId = activeAgent?.sessionId ?? (loaded.hasAsked ? null : wanted);
    shown.setState({ ...loaded, agents, activeSessionId, activeAgent });
  }

  data.subscribe(() => select(shown.getState().activeSessionId));

  return {
    ...data,
    ...readable(shown),
    select,

    selectPage(page: number): void {
      const sessionIds = shown.getState().agents.map(({ sessionId }) => sessionId);
      select(getRoomWorkspaceSessionIdAtPage(sessionIds, page));
    },
  };
}
