import {
  hasCoherentPreviewTuple,
  isCompleteSessionProjection,
  mergeSessionPatch,
  normalizeSession,
  type Session,
  type SessionReport,
} from '@/model/session/session';
import { isOrdinaryVisibleSession } from '@/model/session/sessionList';
import { toMs } from '@/model/text/time';
import type { SessionActivities } from '@/sync/engine/sessionActivities';

/**
 * Whether a change can be merged into what is held. After a missed change or half a preview only
 * the whole record helps; a change of a session that no list would show can be dropped.
 */
export function judgeSessionReport(
  held: Session | undefined,
  report: SessionReport,
): 'merge' | 'repair' | 'drop' {
  const isComplete = isCompleteSessionProjection(report);
  if (!held) {
    if (!isOrdinaryVisibleSession(report)) return 'drop';
    return isComplete ? 'merge' : 'repair';
  }
  const ahead = (report.indexRevision ?? 0) - (held.indexRevision ?? 0);
  if (report.indexRevision != null && ahead < 0) return 'merge';
  return hasCoherentPreviewTuple(report) && (ahead <= 1 || isComplete) ? 'merge' : 'repair';
}

/**
 * Merges reports into the held records. Answers and relay events come over two roads, so an older
 * report may arrive last. `indexRevision` orders everything but the user's own state, which is
 * ordered here by the time that the service has given it, and the run, which `SessionActivities`
 * keeps: the relay may have told of it before the session itself is known.
 */
export function createReportMerger({ over }: Pick<SessionActivities, 'over'>) {
  const newestUserState = new Map<string, number>();

  function reportedUserState(held: Session, report: SessionReport): SessionReport['userState'] {
    const { userState } = report;
    if (userState === undefined) return undefined;
    const at = toMs(userState ? userState.updatedAt : report.updatedAt);
    const newest = newestUserState.get(held.id) ?? 0;
    const isLate = at > 0 && at < newest;
    if (!isLate) newestUserState.set(held.id, at);

    const own = held.userState;
    const isUnconfirmed = own?.readSyncPending === true;
    if (!own || (!isLate && !isUnconfirmed)) return userState;
    if (!userState) return undefined;
    return {
      ...userState,
      manualUnread: own.manualUnread,
      ...(isLate && { pinnedAt: own.pinnedAt }),
    };
  }

  return (held: Session | undefined, report: SessionReport): Session => {
    if (held) {
      const userState = reportedUserState(held, report);
      return mergeSessionPatch(held, { ...report, activity: undefined, userState });
    }
    if (report.userState) newestUserState.set(report.id, toMs(report.userState.updatedAt));
    return over(normalizeSession(report as Session));
  };
}
