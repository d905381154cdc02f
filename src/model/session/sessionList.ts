import { isInternalSession, type Session } from '@/model/session/session';
import { toMs } from '@/model/text/time';

/** Agents whose sessions may answer in an external chat channel; every "custom:" agent may too. */
export const EXTERNAL_CHANNEL_AGENT_TYPES = [
  'manager',
  'codex',
  'claude',
  'pi',
  'kivo',
  'gemini',
  'cursor',
  'opencode',
  'openclaw',
] as const;

const WORKER_SESSION_PREFIX = 'sess_worker_';

export function isOrdinaryVisibleSession(
  session: Pick<Session, 'nativeSessionVisibility'>,
): boolean {
  return !isInternalSession(session);
}

/** Whether a manager session delegates its work to this one. */
export function isManagerWorkerSession(session: Pick<Session, 'id'>): boolean {
  return session.id.startsWith(WORKER_SESSION_PREFIX);
}

/** A worker session stays visible under its project even when it is internal. */
export function isProjectVisibleSession(
  session: Pick<Session, 'id' | 'nativeSessionVisibility' | 'agentIdentityId'>,
): boolean {
  return (
    isOrdinaryVisibleSession(session) ||
    (isManagerWorkerSession(session) && !session.agentIdentityId)
  );
}

type Substrate = Pick<Session, 'agentType' | 'agentSessionId' | 'nativeSessionVisibility'>;

/**
 * Gives the test whether a session is shown. Internal sessions are hidden. So is a session that shares
 * its `agentSessionId` with an internal one, since a manager only works through it (its substrate). The
 * manager itself is shown.
 */
export function standsInFront(sessions: readonly Substrate[]): (session: Substrate) => boolean {
  const substrateIds = new Set(
    sessions.filter(isInternalSession).map((session) => session.agentSessionId),
  );
  return (session) =>
    isOrdinaryVisibleSession(session) &&
    (session.agentType === 'manager' ||
      !session.agentSessionId ||
      !substrateIds.has(session.agentSessionId));
}

export const filterManagerSubstrateSessions = <T extends Substrate>(sessions: readonly T[]): T[] =>
  sessions.filter(standsInFront(sessions));

export function isSessionPinned(session: Pick<Session, 'userState'>): boolean {
  return !!session.userState?.pinnedAt;
}

/** Whether the session has an activity, even if that was last reported long ago. */
export function isSessionWorking(session: Pick<Session, 'activity'>): boolean {
  return !!session.activity;
}

export function hasSessionUnread(
  session: Pick<
    Session,
    'nativeSessionVisibility' | 'userState' | 'attentionCount' | 'lastAttentionId'
  >,
): boolean {
  const { userState, attentionCount = 0 } = session;
  if (isInternalSession(session) || !userState) return false;
  if (userState.manualUnread || attentionCount > (userState.lastReadAttentionCount ?? 0)) {
    return true;
  }
  return (
    attentionCount > 0 &&
    (session.lastAttentionId ?? null) !== (userState.lastReadAttentionId ?? null)
  );
}

export function canSessionUseExternalChannelAgent(agentType: unknown): boolean {
  if (typeof agentType !== 'string') return false;
  return (
    agentType.startsWith('custom:') ||
    (EXTERNAL_CHANNEL_AGENT_TYPES as readonly string[]).includes(agentType)
  );
}

export function hasSessionExternalChannel(
  session: Pick<Session, 'agentType' | 'externalChannel'> | null | undefined,
): boolean {
  if (!session || !canSessionUseExternalChannelAgent(session.agentType)) return false;
  const channel = session.externalChannel;
  return (channel?.configured ?? channel?.connected) === true;
}

/** Epoch milliseconds of the user's last message, or of the creation while there is none. */
export function getSessionSortActivityAt(
  session: Pick<Session, 'lastUserMessageAt' | 'createdAt'>,
): number {
  return toMs(session.lastUserMessageAt) || toMs(session.createdAt);
}

type SortableSession = Pick<Session, 'id' | 'userState' | 'lastUserMessageAt' | 'createdAt'>;

/** Pinned sessions first; within both halves the session that the user wrote to last stands first. */
export function sortSessions<T extends SortableSession>(sessions: readonly T[]): T[] {
  return sessions
    .map((session) => ({
      session,
      pinned: isSessionPinned(session) ? 1 : 0,
      activityAt: getSessionSortActivityAt(session),
      createdAt: toMs(session.createdAt),
    }))
    .sort(
      (a, b) =>
        b.pinned - a.pinned ||
        b.activityAt - a.activityAt ||
        b.createdAt - a.createdAt ||
        (a.session.id < b.session.id ? -1 : a.session.id > b.session.id ? 1 : 0),
    )
    .map(({ session }) => session);
}
