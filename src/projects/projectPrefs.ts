import type { Project } from '@/model/project/project';
import * as read from '@/model/read/fields';
import { persistentMap } from '@/storage/documents/persistentMap';

type ResolvedProject = Pick<Project, 'id' | 'workDir'>;

export interface ProjectPrefEntry {
  /** Null after the project was unpinned. */
  pinnedAt?: string | null;
  resolvedProject?: ResolvedProject;
}

/**
 * Pins are stored by project key, and are the same for all accounts of the device. Resolved aliases are
 * stored under `aliasEntryName`.
 */
export type ProjectPrefs = Readonly<Record<string, ProjectPrefEntry | undefined>>;

const readEntry = read.record<ProjectPrefEntry>({
  pinnedAt: read.nullable(read.text),
  resolvedProject: read.record<ResolvedProject>({ id: read.id, workDir: read.needed(read.text) }),
});

const prefs = persistentMap<ProjectPrefs>({
  key: 'vantorel:projectPrefs',
  parse: (stored) =>
    Object.fromEntries(Object.entries(stored).map(([name, entry]) => [name, readEntry(entry)])),
});

export const hydrateProjectPrefs = prefs.hydrate;
export const subscribeProjectPrefs = prefs.subscribe;
export const getProjectPrefsSnapshot = prefs.get;

export const aliasEntryName = (accountId: string, aliasKey: string): string =>
  `${accountId}\0${aliasKey}`;

export const isProjectPinned = (projectKey: string): boolean => !!prefs.get()[projectKey]?.pinnedAt;

export function setProjectPinned(projectKey: string, pinned: boolean): void {
  const pinnedAt = pinned ? new Date().toISOString() : null;
  prefs.update((held) => ({ ...held, [projectKey]: { ...held[projectKey], pinnedAt } }));
}

/**
 * Stores the project that an alias stands for. This project also gets the alias's pin, unless the person
 * has already pinned or unpinned the project itself.
 */
export function rememberProjectAlias(
  accountId: string,
  aliasKey: string,
  canonicalKey: string,
  { id, workDir }: ResolvedProject,
): void {
  if (!accountId || aliasKey === canonicalKey) return;
  const name = aliasEntryName(accountId, aliasKey);
  prefs.update((held) => {
    const pinnedAt = held[aliasKey]?.pinnedAt;
    return {
      ...held,
      [name]: { ...held[name], resolvedProject: { id, workDir } },
      ...(pinnedAt && !held[canonicalKey] && { [canonicalKey]: { pinnedAt } }),
    };
  });
}
