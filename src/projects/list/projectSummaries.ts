import type { Project } from '@/model/project';
import { groupSessionsIntoProjects, type ProjectGroup } from '@/model/projectGroups';
import type { Session } from '@/model/session';
import { sessionsByProject } from '@/projects/sessionsByProject';
import { type SessionUnreadCounts, sumUnreadCounts } from '@/projects/sessionUnreadCounts';

export interface ProjectSummary {
  group: ProjectGroup;
  unreadCount: number;
  /** The sessions with an activity, live or stale. */
  active: readonly Session[];
}

type Sources = [sessions: readonly Session[], records: readonly Project[], SessionUnreadCounts];

const NONE: readonly never[] = [];

/** Gives a function that sums up every project, and goes through only those that have changed. */
export function createProjectSummariser() {
  let held = new Map<string, { from: Sources; summary: ProjectSummary }>();

  return (
    sessions: readonly Session[],
    recordsByKey: ReadonlyMap<string, readonly Project[]>,
    counts: SessionUnreadCounts,
  ): ProjectSummary[] => {
    const byProject = sessionsByProject(sessions);
    const next: typeof held = new Map();
    for (const key of new Set([...recordsByKey.keys(), ...byProject.keys()])) {
      const own = byProject.get(key) ?? NONE;
      const records = recordsByKey.get(key) ?? NONE;
      const last = held.get(key);
      const isSame = last?.from[0] === own && last.from[1] === records;
      if (isSame && last.from[2] === counts) {
        next.set(key, last);
        continue;
      }
      const group = isSame ? last.summary.group : groupSessionsIntoProjects(own, records)[0];
      if (!group) continue;
      const active = own.filter(({ activity }) => activity);
      const summary = { group, active, unreadCount: sumUnreadCounts(own, counts) };
      next.set(key, { from: [own, records, counts], summary });
    }
    held = next;
    return [...next.values()].map(({ summary }) => summary);
  };
}
