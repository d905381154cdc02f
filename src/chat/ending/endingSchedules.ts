import { i18n } from '@/i18n/setup';
import type { Agent } from '@/model/agent/agent';
import { isUnconfirmed } from '@/model/failure/unconfirmedChange';
import { sessionById } from '@/model/stores/sessionsStore';
import { listedName } from '@/projects/session-row/untitled';
import { scheduleClient } from '@/schedules/scheduleClient';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { endOpenWork } from './conversationEnd';
import { tellLeftWork } from './tellLeftWork';

/**
 * Deletes the scheduled tasks of these sessions, and then the sessions themselves with `deleteAll`. If the sessions are
 * deleted, or may be, tells the person whether tasks may still run. `name` is what the person has deleted.
 */
async function deleteWithSchedules(
  name: string,
  sessionIds: readonly string[],
  deleteAll: () => Promise<unknown>,
): Promise<void> {
  const isSignedIn = whileSameAccount();
  const left = await endOpenWork(sessionIds, scheduleClient);
  const tell = () => isSignedIn() && tellLeftWork(name, left);
  if (!isSignedIn()) throw new Error('account_changed');
  try {
    await deleteAll();
  } catch (error) {
    if (isUnconfirmed(error)) tell();
    throw error;
  }
  tell();
}

type DeleteSession<Options extends unknown[]> = (
  sessionId: string,
  ...options: Options
) => Promise<unknown>;

/** Makes a function that deletes a session and its scheduled tasks from one that deletes only the session. */
export const endingSchedules =
  <Options extends unknown[]>(deleteSession: DeleteSession<Options>) =>
  (sessionId: string, ...options: Options): Promise<void> => {
    const { t } = i18n;
    const session = sessionById(sessionId);
    const name = session ? listedName(session, t) : t('delete_session');
    return deleteWithSchedules(name, [sessionId], () => deleteSession(sessionId, ...options));
  };

interface AgentCalls {
  getAgent(agentId: string): Promise<Agent | null>;
  deleteAgent(agentId: string): Promise<unknown>;
}

/** The same for a named agent, all of whose sessions are deleted. */
export const endingAgentSchedules =
  ({ getAgent, deleteAgent }: AgentCalls) =>
  async (agentId: string): Promise<void> => {
    const agent = await getAgent(agentId);
    const sessionIds = agent?.sessions.map(({ id }) => id) ?? [];
    await deleteWithSchedules(agent?.displayName ?? '', sessionIds, () => deleteAgent(agentId));
  };
