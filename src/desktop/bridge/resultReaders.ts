import type { Project } from '@/model/project/project';
import * as read from '@/model/read/fields';
import { readProject } from '@/model/read/readProject';
import { readSession } from '@/model/read/readSession';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import type { Session } from '@/model/session/session';
import { isRecord } from '@/model/value/isRecord';
import type { ProjectAlias } from '@/projects/projectAliases';
import type { SessionPageResult } from '@/sync/engine/sessionLists';

const filledText: read.Reader<string> = (value) =>
  typeof value === 'string' && value.trim() ? value : undefined;

const readAlias = read.record<ProjectAlias>({
  aliasId: read.needed(filledText),
  machineId: read.needed(filledText),
  aliasWorkDir: read.needed(filledText),
  projectId: read.needed(filledText),
  workDir: read.needed(filledText),
});

export function readDesktopProjectAliases(value: unknown): { aliases: ProjectAlias[] } {
  const listed = isRecord(value) ? value.aliases : undefined;
  if (!isRecord(value) || (Array.isArray(listed) && !listed.every(isRecord))) {
    throw new Error('desktop_project_invalid_result');
  }
  const aliases = read.listOf(readAlias)(listed);
  if (!aliases || aliases.length !== (listed as unknown[]).length) {
    throw new Error('desktop_project_invalid_aliases');
  }
  return { aliases };
}

const PROJECT_TEXTS = [
  'id',
  'machineId',
  'workDir',
  'displayName',
  'createdAt',
  'updatedAt',
  'lastActivityAt',
];

export function readDesktopCanonicalProject(value: unknown): { project: Project } {
  const answer = isRecord(value) && isRecord(value.project) ? value.project : {};
  const project = PROJECT_TEXTS.every((name) => filledText(answer[name])) && readProject(answer);
  if (!project) throw new Error('desktop_project_invalid_result');
  return { project };
}

const readSessionPage = read.record<SessionPageResult>({
  loaded: read.orElse(read.count, 0),
  hasMore: read.needed(read.flag),
  nextBefore: read.needed((value) => (value == null ? null : read.count(value))),
});

/** Fails if the page is unreadable. If it counted as empty, the older sessions would seem to be missing. */
export function readDesktopSessionPage(value: unknown): SessionPageResult {
  const page = readSessionPage(value);
  if (!page) throw new Error('invalid_project_page');
  return page;
}

/** Also accepts a refusal by the machine, which is an answer with `ok: false`. */
export function readDesktopMachineAnswer(value: unknown): RelayResponseFrame {
  if (!isRecord(value) || typeof value.ok !== 'boolean') throw new Error('invalid_machine_answer');
  return value as unknown as RelayResponseFrame;
}

/**
 * Reads the answer to a request that creates a session. Fails if the session belongs to a named agent,
 * because these requests never create such a session.
 */
export function readDesktopCreatedSession(value: unknown): Session {
  const answer = isRecord(value) && isRecord(value.session) ? value.session : {};
  const session =
    answer.agentIdentityId == null && filledText(answer.workDir) && readSession(answer);
  if (!session) throw new Error('desktop_session_invalid_result');
  return session;
}
