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
const WAIT_FOR_SESSIONS_MS = 5000;

const visibleProjects = (accountId: string) =>
  projectAliasProjection(
    useProjectsStore.getState().projects,
    accountId,
    getProjectPrefsSnapshot(),
  );

/**
 * Sessions whose messages are still on their way. The window does not list them yet, but the database has their
 * records. A session without messages on its machine is never listed.
 */
const findAwaitedSessions = async (): Promise<Session[]> =>
  (await db.getSessionSyncTargets()).filter(({ id, localReady }) => localReady && !sessionById(id));

function latestOf(awaited: readonly Session[], accountId: string): Session | undefined {
  const sessions = [...useSessionsStore.getState().sessions, ...awaited].filter(
    (session) => !deletedSessionIds.has(session.id) && !hasRemovedMachine(session, accountId),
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

  async function choose(answer: ListAnswer | 'blocked', isStart: boolean): Promise<Href | null> {
    if (answer === 'awaited') return null;
    let isLate = false;
    const timeout = delay(WAIT_FOR_SESSIONS_MS).then(() => {
      isLate = true;
    });
    const search = isStart ? findAwaitedSessions().catch(() => undefined) : [];
    const awaited = await Promise.race([search, timeout]);
    const latest = awaited && latestOf(awaited, accountId);
    if (latest && answer === 'answered') {
      const isListed = () => !!sessionById(latest.id);
      await Promise.race([until(useSessionsStore, () => isLate || isListed()), timeout]);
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
      // Later, for example after the open session was deleted, the listed sessions are enough.
      const isStart = readAnswer() !== 'answered';
      const end = whenever(
        [listAnswers, host, useProjectsStore],
        () => [readAnswer(), useProjectsStore.getState().projects.length > 0],
        ([answer]) => {
          const isCurrent = choices.begin();
          void choose(answer, isStart).then((href) => isCurrent() && store.setState({ href }));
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
