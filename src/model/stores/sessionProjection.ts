import { mergeSessionPatch, type Session, type SessionPatch } from '@/model/session/session';
import { isListedWorker, isShownAmong, isWaitingWorker } from '@/model/session/sessionList';
import { toMs } from '@/model/text/time';

/** A complete session, or a change of one. */
export type IncomingSession = SessionPatch & Pick<Session, 'id'>;

/** The newest known preview of each session, and its time. All maps have session ids as keys. */
export interface SessionPreviews {
  previews: Record<string, string>;
  previewTimestamps: Record<string, string>;
  /**
   * The sessions whose preview is a message that the person has just sent from this device. The value is the id of
   * the message that the session's record named as its preview before. As soon as the record names another message,
   * that message is shown. Times can't decide this, because device and machine have different clocks.
   */
  ownPreviews: Record<string, string | null>;
}

/** Keeps the sessions that lists show: ordinary ones, and some workers. */
export function filterRetainedSessionProjection(sessions: Session[]): Session[] {
  const isShown = isShownAmong(sessions);
  return sessions.filter((session) => isShown(session) || isListedWorker(session));
}

/**
 * Merges a record from the local database into the list. The database has the latest record, so its times
 * are used even if they are earlier than those in the list.
 */
export function mergeSessionSnapshot(existing: Session, incoming: IncomingSession): Session {
  const carried = <K extends keyof Session>(field: K) =>
    incoming[field] === undefined ? existing[field] : incoming[field];
  return {
    ...mergeSessionPatch(existing, incoming),
    createdAt: incoming.createdAt || existing.createdAt,
    lastActivityAt: incoming.lastActivityAt || existing.lastActivityAt,
    updatedAt: incoming.updatedAt || existing.updatedAt,
    // `mergeSessionPatch` ignores these fields if the record has an older `indexRevision`.
    externalChannel: carried('externalChannel'),
    ownerName: carried('ownerName'),
    ownerPhone: carried('ownerPhone'),
    ownerEmail: carried('ownerEmail'),
    canManage: carried('canManage'),
    sharedMachineSession: carried('sharedMachineSession'),
  };
}

export function createListedSession(incoming: IncomingSession, now: string): Session {
  return normalizeNewSessionPreview({
    ...incoming,
    createdAt: incoming.createdAt || now,
    lastActivityAt: incoming.lastActivityAt || incoming.updatedAt || now,
    updatedAt: incoming.updatedAt || now,
  } as Session);
}

/** Removes a preview that lacks its message id or its time. */
export function normalizeNewSessionPreview(session: Session): Session {
  const { lastMessagePreview, lastMessagePreviewMessageId, lastMessagePreviewAt } = session;
  if (lastMessagePreview != null && lastMessagePreviewMessageId && toMs(lastMessagePreviewAt) > 0) {
    return session;
  }
  return {
    ...session,
    lastMessagePreview: null,
    lastMessagePreviewMessageId: null,
    lastMessagePreviewAt: null,
  };
}

/**
 * Whether a preview with the time `at` may replace the stored one: always, unless it is known to be older.
 */
export function isPreviewCurrent(storedAt: string | null | undefined, at: string): boolean {
  return !toMs(storedAt) || !toMs(at) || toMs(at) >= toMs(storedAt);
}

/** Adds the previews of `sessions` to those in `held`. Returns `held` itself if nothing has changed. */
export function projectSessionPreviews(
  held: SessionPreviews,
  sessions: IncomingSession[],
): SessionPreviews {
  let next = held;
  for (const session of sessions) {
    const { id, lastMessagePreviewMessageId: messageId, lastMessagePreviewAt: at } = session;
    const text = session.lastMessagePreview?.trim();
    if (!text || !messageId || !at) continue;
    const replaced = next.ownPreviews[id];
    if (replaced === undefined) {
      if (!isPreviewCurrent(next.previewTimestamps[id], at)) continue;
      if (next.previews[id] === text && next.previewTimestamps[id] === at) continue;
    } else if (replaced === messageId) continue;
    if (next === held) {
      next = {
        previews: { ...held.previews },
        previewTimestamps: { ...held.previewTimestamps },
        ownPreviews: { ...held.ownPreviews },
      };
    }
    next.previews[id] = text;
    next.previewTimestamps[id] = at;
    delete next.ownPreviews[id];
  }
  return next;
}

/**
 * Whether two records of a session are equal in all fields that decide which sessions a list shows.
 */
export const hasSameVisibility = (before: Session, after: Session): boolean =>
  before.id === after.id &&
  before.agentType === after.agentType &&
  before.agentSessionId === after.agentSessionId &&
  before.agentIdentityId === after.agentIdentityId &&
  before.nativeSessionVisibility === after.nativeSessionVisibility &&
  isWaitingWorker(before) === isWaitingWorker(after);

export function hasSortKeyChanged(before: Session, after: Session): boolean {
  return (
    before.lastUserMessageAt !== after.lastUserMessageAt ||
    before.createdAt !== after.createdAt ||
    before.userState?.pinnedAt !== after.userState?.pinnedAt
  );
}
