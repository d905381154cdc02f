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
 * Whether a reported change can be merged into the held record. "repair": an earlier change was missed or
 * the preview is incomplete, so the whole record has to be fetched. "drop": no list would show the session.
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
 * Merges reports into the held records. Answers come over HTTP and events over the relay, so an older
 * report may arrive last. Which one is newer is decided in three ways:
 *
 * - the user's own state (pin, read marks) by the time that the service has given it;
 * - the activity by `SessionActivities`, since the relay may report it before the session itself is known;
 * - everything else by `indexRevision`.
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
