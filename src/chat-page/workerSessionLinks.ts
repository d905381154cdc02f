import type { Session } from '@/model/session/session';

export const SESSION_URL_PREFIX = 'vantorel://session/';
const WORKER_ID_PREFIX = 'sess_worker_';
export const WORKER_SESSION_URL_PREFIX = SESSION_URL_PREFIX + WORKER_ID_PREFIX;
const LONGEST_ID = 256;

/** The id of the worker session that a link points to. Null for any other link. */
export function parseWorkerSessionUrl(value: string | null | undefined): string | null {
  const url = (value ?? '').trim();
  const encoded = url.slice(SESSION_URL_PREFIX.length);
  if (!url.startsWith(SESSION_URL_PREFIX) || /[/?#]/.test(encoded)) return null;
  try {
    const id = decodeURIComponent(encoded);
    return id.startsWith(WORKER_ID_PREFIX) && id.length <= LONGEST_ID ? id : null;
  } catch {
    return null;
  }
}

export const isWorkerSessionUrl = (value: string | null | undefined): boolean =>
  parseWorkerSessionUrl(value) !== null;

type LinkedSession = Pick<Session, 'id' | 'userId' | 'machineId' | 'workDir' | 'canManage'>;

/**
 * These links are written by an agent, which could name any session. So they open only the user's own
 * workers of the same project.
 */
export function canOpenWorkerSession(
  current: LinkedSession,
  target: LinkedSession,
  userId: string,
): boolean {
  const isOwn = (session: LinkedSession) =>
    session.userId === userId && session.canManage !== false;
  return (
    isOwn(current) &&
    isOwn(target) &&
    target.id.startsWith(WORKER_ID_PREFIX) &&
    target.machineId === current.machineId &&
    target.workDir === current.workDir
  );
}
