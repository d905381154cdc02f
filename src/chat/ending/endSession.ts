import { i18n } from '@/i18n/setup';
import type { Agent } from '@/model/agent/agent';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { listedName } from '@/projects/session-row/untitled';
import { scheduleClient } from '@/schedules/scheduleClient';
import { endOpenWork } from './conversationEnd';
import { tellLeftWork } from './tellLeftWork';

type DeleteSession<Options extends unknown[]> = (
  sessionId: string,
  ...options: Options
) => Promise<unknown>;

/** For the sessions that a person deletes: `deleteSession` is called after the session's scheduled tasks were deleted. */
export const endingSchedules =
  <Options extends unknown[]>(deleteSession: DeleteSession<Options>) =>
  async (sessionId: string, ...options: Options): Promise<void> => {
    const { t } = i18n;
    const session = useSessionsStore.getState().sessions.find(({ id }) => id === sessionId);
    const left = await endOpenWork([sessionId], scheduleClient);
    await deleteSession(sessionId, ...options);
    tellLeftWork(session ? listedName(session, t) : t('delete_session'), left);
  };

interface AgentCalls {
  getAgent(agentId: string): Promise<Agent | null>;
  deleteAgent(agentId: string): Promise<unknown>;
}

/** The same for a named agent, all of whose conversations end. */
export const endingAgentSchedules =
  ({ getAgent, deleteAgent }: AgentCalls) =>
  async (agentId: string): Promise<void> => {
    const agent = await getAgent(agentId);
    const sessionIds = agent?.sessions.map(({ id }) => id) ?? [];
    const left = await endOpenWork(sessionIds, scheduleClient);
    await deleteAgent(agentId);
    if (agent) tellLeftWork(agent.displayName, left);
  };
