import { askUntilAnswered } from '@/chat/session/askUntilAnswered';
import { i18n } from '@/i18n/setup';
import type { Agent } from '@/model/agent/agent';
import { sessionById } from '@/model/stores/sessionsStore';
import { alert } from '@/platform/dialogs';
import { listedName } from '@/projects/session-row/untitled';
import { scheduleClient } from '@/schedules/scheduleClient';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { whenNobodyTypes } from '@/ui/input/typing';
import { findSchedules } from './conversationEnd';

// The service ends the scheduled tasks of a deleted session itself. So the deletion is the only change that is sent, and
// if it fails, the session still has its tasks. After a deletion, the app asks whether the tasks have ended.

/**
 * Tells the person if the service still lists tasks of deleted sessions as active. `name` is what the person has deleted.
 */
export function tellLeftSchedules(name: string, sessionIds: readonly string[]): void {
  const isSignedIn = whileSameAccount();
  askUntilAnswered(
    // After a sign-out, the next account would be asked.
    () => findSchedules(isSignedIn() ? sessionIds : [], scheduleClient),
    async ({ tasks, unreadable }) => {
      if (tasks.length + unreadable === 0) return;
      await whenNobodyTypes();
      if (isSignedIn()) alert(name, i18n.t('ending_left_schedules'));
    },
    () => {},
  );
}

type DeleteSession<Options extends unknown[]> = (
  sessionId: string,
  ...options: Options
) => Promise<unknown>;

/** Makes a function that deletes a session, and then asks about its tasks, from one that only deletes the session. */
export const endingSchedules =
  <Options extends unknown[]>(deleteSession: DeleteSession<Options>) =>
  async (sessionId: string, ...options: Options): Promise<void> => {
    const { t } = i18n;
    const session = sessionById(sessionId);
    await deleteSession(sessionId, ...options);
    // The service does not know draft sessions.
    if (session?.localCreationState === 'draft') return;
    tellLeftSchedules(session ? listedName(session, t) : t('delete_session'), [sessionId]);
  };

interface AgentCalls {
  getAgent(agentId: string): Promise<Agent | null>;
  deleteAgent(agentId: string): Promise<unknown>;
}

/** The same for a named agent, all of whose sessions are deleted. */
export const endingAgentSchedules =
  ({ getAgent, deleteAgent }: AgentCalls) =>
  async (agentId: string): Promise<void> => {
    const agent = await getAgent(agentId).catch(() => null);
    await deleteAgent(agentId);
    if (agent)
      tellLeftSchedules(
        agent.displayName,
        agent.sessions.map(({ id }) => id),
      );
  };
