import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { hasAskedToRemove } from '@/rooms/agents/removeRoomAgent';
import { getChatDraft } from '@/storage/documents/chatDrafts';
import { isChatSessionDeleted } from '@/storage/documents/chatOutbound';
import { keepDraftForNextSession } from '@/sync/outbound/keepDraftForNextSession';
import { resolveScopedAgentIdentity } from './roomAgentScope';
import { closePane, findSameAgent, followAgents, type RoomPanes, selectPane } from './roomPanes';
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

export interface RoomWorkspaceState extends RoomWorkspaceData, RoomPanes {
  /** Null for the group conversation, and while the agent of `activeSessionId` is not loaded yet. */
  activeAgent: RoomWorkspaceAgent | null;
}

/**
 * A room with its pages: first the group conversation, then one page for each of the user's agents.
 * `isSideBySide` tells whether a private chat is shown beside the group conversation.
 */
export function createRoomWorkspace(
  accountId: string,
  data: RoomWorkspaceLoader,
  entrance: RoomWorkspaceEntrance,
  isSideBySide = () => false,
) {
  const { scopedAgentSessionId, scopedAgentIdentityId } = entrance;
  const shown = createStore<RoomWorkspaceState>(() => ({
    ...data.getState(),
    agents: [],
    activeSessionId: entrance.initialAgentSessionId || null,
    lastAgent: null,
    activeAgent: null,
  }));
  let scopedIdentity = scopedAgentIdentityId || null;

  function agentsWithPage({ members }: RoomWorkspaceData): RoomWorkspaceAgent[] {
    const all = getRoomWorkspaceAgents(members, accountId);
    if (!scopedAgentSessionId && !scopedAgentIdentityId) return all;
    // A restarted agent gets another session, so the only agent that may have a page is remembered by its
    // identity.
    scopedIdentity = resolveScopedAgentIdentity(all, scopedAgentSessionId, scopedIdentity);
    return all.filter(({ agentIdentityId, sessionId }) =>
      scopedIdentity ? agentIdentityId === scopedIdentity : sessionId === scopedAgentSessionId,
    );
  }

  /**
   * Keeps the unsent text of a session for the agent's next session in this room. A restarted agent has its
   * next session already. An agent that was removed gets one if it is added again.
   */
  function keepUnsentText(from: RoomWorkspaceAgent[], to: RoomWorkspaceAgent[]): void {
    for (const agent of from) {
      const next = findSameAgent(to, agent)?.sessionId;
      // If `next` is a deleted session, `to` is older than `from`, and nothing was restarted.
      const isReplaced = next && next !== agent.sessionId && !isChatSessionDeleted(next);
      if (isReplaced || (!next && agent.isRemoved))
        keepDraftForNextSession(accountId, agent.sessionId);
    }
  }

  /** Whoever has removed an agent doesn't have to read that it is gone, unless its page has unsent text. */
  const closesRemoved = ({ lastAgent }: RoomPanes): boolean =>
    !!lastAgent &&
    hasAskedToRemove(lastAgent.membershipId) &&
    !getChatDraft(accountId, lastAgent.sessionId)?.text;

  function update(panes: RoomPanes): void {
    const loaded = data.getState();
    const next = followAgents(panes, {
      present: agentsWithPage(loaded),
      hasAsked: loaded.hasAsked,
      isSideBySide: isSideBySide(),
      closesRemoved: closesRemoved(panes),
    });
    keepUnsentText(shown.getState().agents, next.agents);
    const activeAgent = next.activeSessionId ? next.lastAgent : null;
    shown.setState({ ...loaded, ...next, activeAgent });
  }

  data.subscribe(() => update(shown.getState()));
  const select = (sessionId: string | null) => update(selectPane(shown.getState(), sessionId));

  return {
    ...data,
    ...readable(shown),
    select,
    closeAgent: () => update(closePane(shown.getState())),

    selectPage(page: number): void {
      const sessionIds = shown.getState().agents.map(({ sessionId }) => sessionId);
      select(getRoomWorkspaceSessionIdAtPage(sessionIds, page));
    },
  };
}
