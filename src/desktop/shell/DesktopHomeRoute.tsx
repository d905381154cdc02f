import { type Href, Redirect } from 'expo-router';
import { useMemo, useState, useSyncExternalStore } from 'react';
import { useDesktopAccountSync } from '@/desktop/bridge/desktopAccountActions';
import { deletedSessionIds } from '@/desktop/shell/deleteSession';
import { readDesktopCrashRecoveryRoute } from '@/desktop/shell/place/crashRecovery';
import {
  isDesktopWorkspaceRoot,
  resolveDesktopRecoveryHref,
} from '@/desktop/shell/place/recoveryHref';
import { desktopShellWindowState } from '@/desktop/shell/windowState/windowState';
import { selectDesktopRootSession } from '@/desktop/sidebar/selectDesktopRootSession';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { getProjectPrefsSnapshot, subscribeProjectPrefs } from '@/projects/projectPrefs';
import { useVisibleProjectRecords } from '@/projects/useVisibleProjectRecords';
import { useAuthStore } from '@/service/authStore';
import { LoadState } from '@/ui/LoadState';

/** Leads on to where the account was, or to its first conversation. */
export function DesktopHomeRoute() {
  const accountId = useAuthStore((state) => state.user?.id ?? '');
  const [remembered] = useState(() => rememberedPlace(accountId));
  return remembered ? <Redirect href={remembered} /> : <FirstPlace />;
}

function rememberedPlace(accountId: string): Href | null {
  const place = resolveDesktopRecoveryHref(
    desktopShellWindowState.get(accountId).href,
    readDesktopCrashRecoveryRoute(accountId),
  );
  return place && !isDesktopWorkspaceRoot(place) ? (place as Href) : null;
}

/** Machines are where somebody without a conversation begins, so it has to be known that there is none. */
function FirstPlace() {
  const sessionId = useFirstSession();
  const isListKnown = useIsListKnown();
  if (sessionId) return <Redirect href={`/(main)/chat/${encodeURIComponent(sessionId)}`} />;
  return isListKnown ? <Redirect href="/(main)/machines" /> : <LoadState state="loading" />;
}

function useFirstSession(): string | null {
  const sessions = useSessionsStore((state) => state.sessions);
  const machines = useMachinesStore((state) => state.machines);
  const projects = useVisibleProjectRecords();
  const prefs = useSyncExternalStore(subscribeProjectPrefs, getProjectPrefsSnapshot);
  return useMemo(() => {
    const present = sessions.filter(({ id }) => !deletedSessionIds.has(id));
    return selectDesktopRootSession({ sessions: present, machines, projects, prefs });
  }, [sessions, machines, projects, prefs]);
}

/** The host has the service's lists, or cannot get them now. */
function useIsListKnown(): boolean {
  const { error, status } = useDesktopAccountSync();
  if (error || status?.phase === 'offline' || status?.phase === 'blocked') return true;
  return status?.phase === 'ready' && status.remoteResolved;
}
