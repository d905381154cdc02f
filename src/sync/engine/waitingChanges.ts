import {
  mergeReadWatermark,
  type Session,
  type SessionPatch,
  type SessionReport,
  type SessionUserState,
  type WaitingChanges,
  type WaitingField,
} from '@/model/session/session';
import { hasSessionUnread } from '@/model/session/sessionList';
import { toMs } from '@/model/text/time';
import { deepEqual } from '@/model/value/deepEqual';
import { serviceNowText } from '@/service/http/serviceClock';

/**
 * The user's own changes of a session. Each change is stored on this device first, and waits there until the service
 * has confirmed it. `OwnSessionChanges` sends it. Meanwhile the service may report the value from before the change,
 * or a newer change of another device. `settleWaiting` tells the two apart.
 */

/** How far the user has read a conversation. */
export interface ReadWatermark {
  bodyRevision: number;
  visibleMessageCount: number;
  lastVisibleMessageId: string | null;
  attentionCount: number;
  lastAttentionId: string | null;
}

export interface SessionUserStateChange {
  pinned?: boolean;
  manualUnread?: boolean;
  /** ISO time; null clears it. */
  lastReadAt?: string | null;
  readWatermark?: ReadWatermark;
}

/** A title or model waits only if it was given to a draft session, or while the service was creating the session. */
export type SessionChange = SessionUserStateChange &
  Partial<Pick<Session, 'title' | 'modelId' | 'modelSource'>>;

const FIELDS = ['title', 'modelId', 'pinned', 'manualUnread'] as const;

/** Undefined if the report doesn't mention the field. */
function valueIn(report: SessionPatch, field: WaitingField) {
  const { userState } = report;
  if (field === 'title' || field === 'modelId') return report[field];
  if (!userState) return userState;
  return field === 'pinned' ? userState.pinnedAt && true : userState.manualUnread;
}

/** The changes that go on waiting, or null if there are none. */
function stillWaiting(waiting: WaitingChanges, isLeft: (field: WaitingField) => boolean) {
  const left = FIELDS.filter((field) => waiting[field] && isLeft(field));
  return left.length > 0 ? Object.fromEntries(left.map((field) => [field, waiting[field]])) : null;
}

/** The end of the conversation, as the session's record knows it. */
export const newestWatermark = (
  session: Session,
  bodyRevision = session.bodyRevision ?? 0,
): ReadWatermark => ({
  bodyRevision,
  visibleMessageCount: session.visibleMessageCount ?? 0,
  lastVisibleMessageId: session.lastVisibleMessageId ?? null,
  attentionCount: session.attentionCount ?? 0,
  lastAttentionId: session.lastAttentionId ?? null,
});

export const watermarkOf = (state: SessionUserState): ReadWatermark => ({
  bodyRevision: state.lastReadBodyRevision ?? 0,
  visibleMessageCount: state.lastReadVisibleMessageCount ?? 0,
  lastVisibleMessageId: state.lastReadVisibleMessageId ?? null,
  attentionCount: state.lastReadAttentionCount ?? 0,
  lastAttentionId: state.lastReadAttentionId ?? null,
});

function furthestRead({ id, userId, userState }: Session, read: ReadWatermark) {
  const before = watermarkOf({ ...userState, sessionId: id, userId });
  const body = read.bodyRevision >= before.bodyRevision ? read : before;
  const attention = read.attentionCount >= before.attentionCount ? read : before;
  return {
    lastReadBodyRevision: body.bodyRevision,
    lastReadVisibleMessageCount: body.visibleMessageCount,
    lastReadVisibleMessageId: body.lastVisibleMessageId,
    lastReadAttentionCount: attention.attentionCount,
    lastReadAttentionId: attention.lastAttentionId,
  };
}

function apply(session: Session, change: SessionChange, waiting: WaitingChanges | null): Session {
  const { id, userId, userState } = session;
  const { title, modelId, modelSource, pinned, manualUnread, lastReadAt, readWatermark } = change;
  const now = serviceNowText();
  return {
    ...session,
    ...(title !== undefined && { title }),
    ...(modelId !== undefined && { modelId }),
    ...(modelSource !== undefined && { modelSource }),
    userState: {
      lastReadAt: null,
      manualUnread: false,
      pinnedAt: null,
      ...userState,
      sessionId: id,
      userId,
      waiting,
      updatedAt: now,
      ...(pinned !== undefined && { pinnedAt: pinned ? now : null }),
      ...(manualUnread !== undefined && { manualUnread }),
      ...((lastReadAt !== undefined || readWatermark) && { readSyncPending: true }),
      ...(lastReadAt !== undefined && {
        lastReadAt: mergeReadWatermark(userState?.lastReadAt, lastReadAt),
      }),
      ...(readWatermark && furthestRead(session, readWatermark)),
    },
  };
}

/**
 * The session with the change, which then waits for the service. A session without a user state never counts as unread,
 * and each change creates this state. So the first change also marks all messages so far as read. Otherwise a pin would
 * make old messages unread.
 */
export function withChange(session: Session, change: SessionChange): Session {
  const isFirst = !session.userState && session.localCreationState !== 'draft';
  const waiting = { ...session.userState?.waiting };
  for (const field of FIELDS) {
    if (change[field] === undefined) continue;
    const before = valueIn(session, field) || null;
    waiting[field] = [...new Set([...(waiting[field] ?? []), before])];
  }
  const { lastReadAt, readWatermark } = change;
  const read = isFirst && {
    lastReadAt: lastReadAt ?? serviceNowText(),
    readWatermark: readWatermark ?? newestWatermark(session),
  };
  const isWaiting = Object.keys(waiting).length > 0;
  return apply(session, { ...change, ...read }, isWaiting ? waiting : null);
}

/**
 * `now` is the session after a report, `before` the one that was stored. A conversation shows a reply a moment before
 * the session counts it. So the user may have seen a reply to its end that the report counts as new. This reply is then
 * marked as read.
 */
export function withSeenReplies(before: Session, now: Session): Session {
  const { userState, bodyRevision = 0 } = now;
  const reachesReadMark =
    bodyRevision > (before.bodyRevision ?? 0) && bodyRevision === userState?.lastReadBodyRevision;
  if (!reachesReadMark || userState.manualUnread || !hasSessionUnread(now)) return now;
  return withChange(now, { readWatermark: newestWatermark(now) });
}

/**
 * The session after the answer to a request that contained these `fields`. `sent` is the session as it was before the
 * request. If the service has refused the fields, their old values return. A field that the user has changed again
 * during the request goes on waiting.
 */
export function afterRequest(
  session: Session,
  sent: Session,
  fields: readonly string[],
  wasRefused: boolean,
): Session | null {
  const { userState } = session;
  if (!userState || !sent.userState) return null;
  const waiting = userState.waiting ?? {};
  const isOver = (field: WaitingField) =>
    fields.includes(field) &&
    valueIn(session, field) === valueIn(sent, field) &&
    deepEqual(waiting[field], sent.userState?.waiting?.[field]);
  const left = stillWaiting(waiting, (field) => !isOver(field));
  if (wasRefused) {
    const before = FIELDS.filter(isOver).map((field) => [field, waiting[field]?.[0]]);
    return apply(session, Object.fromEntries(before), left);
  }
  const isReadSent =
    fields.includes('lastReadAt') &&
    userState.lastReadAt === sent.userState.lastReadAt &&
    deepEqual(watermarkOf(userState), watermarkOf(sent.userState));
  const readSyncPending = userState.readSyncPending && !isReadSent;
  return { ...session, userState: { ...userState, waiting: left, readSyncPending } };
}

/**
 * The report with the user's own values in all fields whose changes wait. `report` can also be a session as a screen
 * knows it.
 */
export function withOwnValues(
  stored: Session,
  report: SessionReport,
  waiting = stored.userState?.waiting ?? null,
): SessionReport {
  const { userState: own } = stored;
  const { userState: reported } = report;
  if (!own || !(own.waiting || own.readSyncPending || reported?.waiting)) return report;
  return {
    ...report,
    ...(waiting?.title && { title: stored.title }),
    ...(waiting?.modelId && { modelId: stored.modelId, modelSource: stored.modelSource }),
    userState: {
      ...own,
      ...reported,
      ...(waiting?.pinned && { pinnedAt: own.pinnedAt }),
      ...(waiting?.manualUnread && { manualUnread: own.manualUnread }),
      ...(own.readSyncPending && {
        readSyncPending: true,
        lastReadAt: reported?.lastReadAt ?? own.lastReadAt,
      }),
      waiting,
    },
  };
}

/** False if the report contains the user's change of this field, or a newer change of another device. */
function goesOnWaiting(stored: Session, report: SessionReport, field: WaitingField): boolean {
  const value = valueIn(report, field);
  const isOutdated = (report.indexRevision ?? Infinity) < (stored.indexRevision ?? 0);
  if (value === undefined || (isOutdated && (field === 'title' || field === 'modelId')))
    return true;
  const isOldValue = !!stored.userState?.waiting?.[field]?.includes(value || null);
  // A title that no user has given is only a proposal of the agent.
  if (field === 'title') return isOldValue || !report.titleLockedByUser;
  // If the session was read on another device after the user's change, this has also removed the mark "unread". The own
  // last reading can be later than the change, if this device's clock was wrong and has been corrected in between.
  const { updatedAt, lastReadAt } = stored.userState ?? {};
  const readAt = toMs(report.userState?.lastReadAt);
  const isReadSince =
    field === 'manualUnread' && readAt > Math.max(toMs(updatedAt), toMs(lastReadAt));
  return isOldValue && !isReadSince;
}

/**
 * Like `withOwnValues`, for a report of the service. Changes that the report contains, or that a newer one of another
 * device has replaced, stop waiting.
 */
export function settleWaiting(stored: Session, report: SessionReport): SessionReport {
  const left = stillWaiting(stored.userState?.waiting ?? {}, (field) =>
    goesOnWaiting(stored, report, field),
  );
  return withOwnValues(stored, report, left);
}
