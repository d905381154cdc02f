import { shallow } from 'zustand/shallow';
import { buildProjectKey, filterProjectSessions } from '@/model/projectGroups';
import type { Session } from '@/model/session';

/** By project key, each in the order of the sessions store. */
export type SessionsByProject = ReadonlyMap<string, readonly Session[]>;

const keys = new WeakMap<Session, string>();
let last: { sessions: readonly Session[]; byProject: SessionsByProject } | undefined;

function keyOf(session: Session): string {
  let key = keys.get(session);
  if (key === undefined) {
    key = buildProjectKey(session.machineId, session.workDir);
    keys.set(session, key);
  }
  return key;
}

/**
 * A working agent changes one session of thousands many times a second. A project whose sessions
 * are as they were keeps its very list, so that nothing made from it has to be made again.
 */
export function sessionsByProject(sessions: readonly Session[]): SessionsByProject {
  if (last?.sessions === sessions) return last.byProject;
  const gathered = new Map<string, Session[]>();
  for (const session of filterProjectSessions(sessions)) {
    const key = keyOf(session);
    const list = gathered.get(key);
    if (list) list.push(session);
    else gathered.set(key, [session]);
  }
  const byProject = new Map<string, readonly Session[]>();
  for (const [key, list] of gathered) {
    const held = last?.byProject.get(key);
    const isSame = held?.length === list.length && held.every((item, at) => item === list[at]);
    byProject.set(key, isSame ? held : list);
  }
  last = { sessions, byProject };
  return byProject;
}

/** The held value while the next one has the same members. */
export const keptIfSame = <Value>(held: Value | undefined, next: Value): Value =>
  held !== undefined && shallow(held, next) ? held : next;
