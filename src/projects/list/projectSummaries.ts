/*
 * Joins an account's sessions and project records into one summary per project folder, and reuses
 * earlier results as far as possible. `groupRecords` files the records under a folder key, and the
 * summariser looks up sessions and records under that same key. Reuse rests on object identity, so
 * it works only if the previous map is passed back as `held` and the same summariser is called
 * again.
 */
import type { Project } from '@/model/project/project';
import {
  buildProjectKey,
  groupSessionsIntoProjects,
  type ProjectGroup,
} from '@/model/project/projectGroups';
import type { Session } from '@/model/session/session';
import { keptIfSame } from '@/model/value/keptIfSame';
import { sessionsByProject } from '@/projects/sessionsByProject';
import { type SessionUnreadCounts, sumUnreadCounts } from '@/projects/sessionUnreadCounts';

export interface ProjectSummary {
  group: ProjectGroup;
  unreadCount: number;
  /** The sessions with an activity, live or stale. */
  active: readonly Session[];
}

type Sources = [sessions: readonly Session[], records: readonly Project[], SessionUnreadCounts];

/** By project key. */
export type RecordsByKey = ReadonlyMap<string, readonly Project[]>;

const NONE: readonly never[] = [];

/** The project records of each folder. A folder with unchanged records keeps the same list object. */
export function groupRecords(projects: readonly Project[], held?: RecordsByKey): RecordsByKey {
  const byKey = new Map<string, readonly Project[]>();
  for (const project of projects) {
    const key = buildProjectKey(project.machineId, project.workDir);
    // Compares after every record. With two unchanged records, the list of one differs from the
    // held list, then the list of two equals it and the held object is stored.
    byKey.set(key, keptIfSame(held?.get(key), [...(byKey.get(key) ?? []), project]));
  }
  return byKey;
}

/** The returned function sums up every project. It computes only the summaries that have changed. */
export function createProjectSummariser() {
  let held = new Map<string, { from: Sources; summary: ProjectSummary }>();

  return (
    sessions: readonly Session[],
    recordsByKey: RecordsByKey,
    counts: SessionUnreadCounts,
  ): ProjectSummary[] => {
    const byProject = sessionsByProject(sessions);
    const next: typeof held = new Map();
    for (const key of new Set([...recordsByKey.keys(), ...byProject.keys()])) {
      // The shared empty list matters here. A new `[]` would differ from the one of the last call,
      // and the summary would be computed again.
      const own = byProject.get(key) ?? NONE;
      const records = recordsByKey.get(key) ?? NONE;
      const last = held.get(key);
      const isSame = last?.from[0] === own && last.from[1] === records;
      if (isSame && last.from[2] === counts) {
        next.set(key, last);
        continue;
      }
      // If just the unread counts have changed, the group object survives and only `active` and
      // the sum are made anew.
      const group = isSame ? last.summary.group : groupSessionsIntoProjects(own, records)[0];
      if (!group) continue;
      const active = own.filter(({ activity }) => activity);
      const summary = { group, active, unreadCount: sumUnreadCounts(own, counts) };
      next.set(key, { from: [own, records, counts], summary });
    }
    // Replacing the whole map forgets projects that have neither records nor sessions any more.
    held = next;
    return [...next.values()].map(({ summary }) => summary);
  };
}
