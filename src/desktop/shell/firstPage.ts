import type { Href } from 'expo-router';
import { createStore } from 'zustand/vanilla';
import type { DesktopAccountRuntimeState } from '@/desktop/bridge/desktopAccountRuntime';
import { selectDesktopRootSession } from '@/desktop/sidebar/place/selectDesktopRootSession';
import { deletedSessionIds } from '@/desktop/window/deleteSession';
import { answerOf, type ListAnswer, listAnswers } from '@/model/account/listAnswers';
import { currentOnly } from '@/model/async/currentOnly';
import { delay } from '@/model/async/delay';
import { readable } from '@/model/screen/screenModel';
import { type Subscribable, until, whenever } from '@/model/screen/whenever';
import type { Session } from '@/model/session/session';
import { sortSessions } from '@/model/session/sessionList';
import { hasRemovedMachine, useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { sessionById, useSessionsStore } from '@/model/stores/sessionsStore';
import { projectAliasProjection } from '@/projects/projectAliases';
import { projectHref } from '@/projects/projectHref';
import { getProjectPrefsSnapshot } from '@/projects/projectPrefs';
import { sessionHref } from '@/projects/session-row/sessionHref';
import { db } from '@/storage/database/db';

/** The host's state, as the window knows it. */
interface Host extends Subscribable {
  getState(): Pick<DesktopAccountRuntimeState, 'error' | 'status'>;
}

/** How long to wait for the messages of the latest session after the service has sent its lists. */
const WAIT_FOR_MESSAGES_MS = 5000;

const visibleProjects = (accountId: string) =>
  projectAliasProjection(
    useProjectsStore.getState().projects,
    accountId,
    getProjectPrefsSnapshot(),
  );

/**
 * The latest session of the first project, also if its messages are still on their way. The window does not list such a
 * session yet, but the database has its record. A session without messages on its machine is never listed. Colleagues'
 * sessions are left out: once the person has opened such a session, each new reply in it counts as unread for them.
 */
async function findLatestSession(accountId: string): Promise<Session | undefined> {
  const deletions = await db.getPendingSessionDeletions();
  const beingDeleted = new Set(deletions.map(({ sessionId }) => sessionId));
  const stored = await db.getSessionSyncTargets();
  const awaited = stored.filter(
    ({ id, localReady }) => localReady && !beingDeleted.has(id) && !sessionById(id),
  );
  const sessions = sortSessions([...useSessionsStore.getState().sessions, ...awaited]).filter(
    (session) =>
      session.userId === accountId &&
      !deletedSessionIds.has(session.id) &&
      !hasRemovedMachine(session, accountId),
  );
  const id = selectDesktopRootSession({
    sessions,
    machines: useMachinesStore.getState().machines,
    projects: visibleProjects(accountId),
    prefs: getProjectPrefsSnapshot(),
  });
  return sessions.find((session) => session.id === id);
}

/**
 * Chooses the page to open if the window remembers no place of this account: the latest session of the first project.
 *
 * At the first start on a device, the messages of an older session may arrive first. This session must not open, since
 * that would mark its messages as read on all devices. If those of the latest session don't arrive in time, or the
 * lists can't be loaded, the project's page opens. An account without projects gets the list of machines.
 */
export function createFirstPage(accountId: string, host: Host) {
  const store = createStore<{ href: Href | null }>(() => ({ href: null }));
  const choices = currentOnly();

  function readAnswer(): ListAnswer | 'blocked' {
    const { error, status } = host.getState();
    const isBlocked = error?.retryable === false || status?.phase === 'blocked';
    return isBlocked ? 'blocked' : answerOf(['machines', 'projects', 'sessions']);
  }

  async function choose(answer: ListAnswer | 'blocked'): Promise<Href | null> {
    if (answer === 'awaited') return null;
    const latest = await findLatestSession(accountId).catch(() => undefined);
    if (latest && answer === 'answered') {
      const isListed = () => !!sessionById(latest.id);
      await Promise.race([until(useSessionsStore, isListed), delay(WAIT_FOR_MESSAGES_MS)]);
      if (isListed()) return sessionHref(latest.id);
    }
    const project = latest ?? visibleProjects(accountId)[0];
    if (project) return projectHref(project);
    return answer === 'answered' || answer === 'blocked' ? '/(main)/machines' : null;
  }

  return {
    ...readable(store),
    /** Works only while the root page is in front: a person who has opened another page meanwhile stays there. */
    focus(): () => void {
      const end = whenever(
        [listAnswers, host, useProjectsStore],
        () => [readAnswer(), useProjectsStore.getState().projects.length > 0],
        ([answer]) => {
          const isCurrent = choices.begin();
          void choose(answer).then((href) => isCurrent() && store.setState({ href }));
        },
      );
      return () => {
        end();
        choices.cancel();
        store.setState({ href: null });
      };
    },
  };
}
