import { useEffect, useMemo, useSyncExternalStore } from 'react';
import type { Project } from '@/model/project/project';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { projectAliasProjection, watchProjectAliases } from './projectAliases';
import { getProjectPrefsSnapshot, subscribeProjectPrefs } from './projectPrefs';

/** The account's projects as lists show them: a folder that is also recorded as "~/…" appears once. */
export function useVisibleProjectRecords(): readonly Project[] {
  const accountId = useAuthStore((state) => state.user?.id ?? '');
  const projects = useProjectsStore((state) => state.projects);
  const prefs = useSyncExternalStore(subscribeProjectPrefs, getProjectPrefsSnapshot);
  useEffect(() => watchProjectAliases(accountRuntime), []);
  return useMemo(
    () => projectAliasProjection(projects, accountId, prefs),
    [projects, accountId, prefs],
  );
}
