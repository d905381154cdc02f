import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { keptIfEqual } from '@/model/value/deepEqual';
import { isChatSessionDeleted } from '@/storage/documents/chatOutbound';
import { keepDraftForNextSession } from '@/sync/outbound/keepDraftForNextSession';
import { resolveScopedAgentIdentity } from './roomAgentScope';
import type { RoomWorkspaceData, RoomWorkspaceLoader } from './roomWorkspaceLoader';
import {
  getRoomWorkspaceAgents,
  getRoomWorkspaceSessionIdAtPage,
  type RoomWorkspaceAgent,
} from './roomWorkspacePages';

/**
 * How a workspace was opened. If a `scoped…` parameter names an agent, only this agent has a page.
 */
export interface RoomWorkspaceEntrance {
  initialAgentSessionId?: string;
  scopedAgentSessionId?: string;
  scopedAgentIdentityId?: string;
}

export interface RoomWorkspaceState extends RoomWorkspaceData {
  /** The agents that have a page, in the order of the pages. */
  agents: RoomWorkspaceAgent[];
  /** The session of the open private chat. Null if the group conversation is open. */
  activeSessionId: string | null;
  /** Null for the group conversation, and while the agent of `activeSessionId` is not loaded yet. */
  activeAgent: RoomWorkspaceAgent | null;
}

/**
 * A room with its pages: first the group conversation, then one page for each of the user's agents.
 * A restarted agent gets another session. The workspace therefore remembers agents by their
 * identity: the one whose page is open, and the only one that may have a page.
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

  /**
   * When an agent was restarted, its old session will be deleted. Keeps the unsent text of this
   * session for the new one.
   */
  function keepUnsentText(from: RoomWorkspaceAgent[], to: RoomWorkspaceAgent[]): void {
    for (const { membershipId, sessionId } of from) {
      const next = to.find((agent) => agent.membershipId === membershipId)?.sessionId;
      // If `next` is a deleted session, `to` is older than `from`, and nothing was restarted.
      if (next && next !== sessionId && !isChatSessionDeleted(next))
        keepDraftForNextSession(accountId, sessionId);
    }
  }

  function select(wanted: string | null): void {
    const before = shown.getState();
    const loaded = data.getState();
    const agents = keptIfEqual(before.agents, agentsWithPage(loaded));
    keepUnsentText(before.agents, agents);
    const lastIdentity = wanted && before.activeAgent?.agentIdentityId;
    const activeAgent =
      agents.find(({ sessionId }) => sessionId === wanted) ??
      agents.find(({ agentIdentityId }) => lastIdentity && agentIdentityId === lastIdentity) ??
      null;
    // The wanted agent may be missing in the stored members. Its session therefore stays selected
    // until the service has answered.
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
