import { type Href, Redirect } from 'expo-router';
import { useMemo, useState, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { useDesktopAccountSync } from '@/desktop/bridge/desktopAccountActions';
import type { DesktopAccountRuntimeState } from '@/desktop/bridge/desktopAccountRuntime';
import { selectDesktopRootSession } from '@/desktop/sidebar/place/selectDesktopRootSession';
import { deletedSessionIds } from '@/desktop/window/deleteSession';
import { readDesktopCrashRecoveryRoute } from '@/desktop/window/place/crashRecovery';
import {
  isDesktopWorkspaceRoot,
  resolveDesktopRecoveryHref,
} from '@/desktop/window/place/recoveryHref';
import { desktopShellWindowState } from '@/desktop/window/windowState/windowState';
import { type ListAnswer, useListAnswer } from '@/model/account/listAnswers';
import { hasRemovedMachine, useMachinesStore } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { projectHref } from '@/projects/projectHref';
import { getProjectPrefsSnapshot, subscribeProjectPrefs } from '@/projects/projectPrefs';
import { sessionHref } from '@/projects/session-row/sessionHref';
import { useVisibleProjectRecords } from '@/projects/useVisibleProjectRecords';
import { useAuthStore } from '@/service/sign-in/authStore';
import { UnknownList } from '@/ui/status/UnknownList';
import { useTrueFor } from '@/ui/useTrueFor';

/** The root page: redirects to the account's last place, or to its first session. */
export function DesktopHomeRoute() {
  const accountId = useAuthStore((state) => state.user?.id ?? '');
  const [remembered] = useState(() => rememberedPlace(accountId));
  return remembered ? <Redirect href={remembered} /> : <FirstPage />;
}

function rememberedPlace(accountId: string): Href | null {
  const place = resolveDesktopRecoveryHref(
    desktopShellWindowState.get(accountId).href,
    readDesktopCrashRecoveryRoute(accountId),
  );
  return place && !isDesktopWorkspaceRoot(place) ? (place as Href) : null;
}

/**
 * Used when no place is remembered: redirects to the first session. Without a session, redirects to the first
 * project, whose page explains why there is no session. Without a project, redirects to the list of machines.
 */
function FirstPage() {
  const { t } = useTranslation();
  const sessionId = useFirstSession();
  const answer = useListAnswer('machines', 'projects', 'sessions');
  const [project] = useVisibleProjectRecords();
  const host = useDesktopAccountSync();
  const stopsWaiting = useStopsWaiting(host, answer, !!project);
  if (sessionId) return <Redirect href={sessionHref(sessionId)} />;
  if (stopsWaiting) return <Redirect href={project ? projectHref(project) : '/(main)/machines'} />;
  const known = answer === 'answered' ? 'awaited' : answer;
  return (
    <UnknownList
      answer={host.error ? 'failed' : known}
      failure={t('project_sessions_load_failed_title')}
    />
  );
}

function useFirstSession(): string | null {
  const accountId = useAuthStore((state) => state.user?.id ?? '');
  const sessions = useSessionsStore((state) => state.sessions);
  const machines = useMachinesStore((state) => state.machines);
  const projects = useVisibleProjectRecords();
  const prefs = useSyncExternalStore(subscribeProjectPrefs, getProjectPrefsSnapshot);
  return useMemo(() => {
    const present = sessions.filter(
      (session) => !deletedSessionIds.has(session.id) && !hasRemovedMachine(session, accountId),
    );
    return selectDesktopRootSession({ sessions: present, machines, projects, prefs });
  }, [accountId, sessions, machines, projects, prefs]);
}

/**
 * How long to wait for a first session after the service has answered. The host lists a session only when it
 * has stored the session's messages, which takes a moment.
 */
const WAIT_FOR_SESSIONS_MS = [5000];

/** Whether another page opens instead, because no session is expected any more. */
function useStopsWaiting(
  { error, status }: DesktopAccountRuntimeState,
  answer: ListAnswer,
  hasProjects: boolean,
): boolean {
  const isBlocked = error?.retryable === false || status?.phase === 'blocked';
  // `useTrueFor` returns 0 until the time has passed.
  const isLate = useTrueFor(answer === 'answered', WAIT_FOR_SESSIONS_MS) > 0;
  return isBlocked || isLate || (answer === 'answered' && !hasProjects);
}
