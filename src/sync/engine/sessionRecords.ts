import { keyedQueue } from '@/model/async/keyedQueue';
import { incrementRuntimeMetric } from '@/model/session/runtimeMetrics';
import {
  mergeSessionPatch,
  normalizeSession,
  type Session,
  type SessionReport,
  type SessionUserState,
} from '@/model/session/session';
import { isProjectVisibleSession } from '@/model/session/sessionList';
import { logFailure } from '@/sync/engine/logFailure';
import { createReportMerger, judgeSessionReport } from '@/sync/engine/mergeReportedSession';
import type { SessionActivities } from '@/sync/engine/sessionActivities';
import type { SyncEngineOptions } from '@/sync/engine/syncTypes';
import { withChange, withOwnValues } from '@/sync/engine/waitingChanges';

/**
 * What was done with a reported session. "late": merged, but the stored record is newer. "drop": ignored.
 * "repair": not merged, because the whole record has to be fetched.
 */
type ReportOutcome = 'merged' | 'late' | 'drop' | 'repair' | 'deleted';

const isOlderThan = (report: SessionReport, stored?: Session): boolean =>
  report.indexRevision != null && report.indexRevision < (stored?.indexRevision ?? 0);

/**
 * A screen stores a draft session as a whole (`copy`). What has changed in it is added to the stored session as
 * changes that wait for the service.
 */
function withDraftChanges(stored: Session, copy: Session): Session {
  if (stored.localCreationState !== 'draft' || copy.localCreationState !== 'draft') return stored;
  const { title, modelId, modelSource } = copy;
  const change = {
    ...(title !== stored.title && { title }),
    ...(modelId !== stored.modelId && { modelId, modelSource }),
  };
  return Object.keys(change).length > 0 ? withChange(stored, change) : stored;
}

/**
 * Reads and writes the stored sessions, and reports their changes to the screens. Each change reads, merges
 * and writes its record in one transaction. Work that also waits for the service goes through a queue, one
 * for each session.
 */
export class SessionRecords {
  private readonly queue = keyedQueue();
  private readonly mergeReport: ReturnType<typeof createReportMerger>;

  constructor(
    private readonly options: Pick<SyncEngineOptions, 'store' | 'onChange'>,
    private readonly activities: Pick<SessionActivities, 'withNewestActivity' | 'recall'>,
  ) {
    this.mergeReport = createReportMerger(activities);
  }

  enqueue(sessionId: string, work: () => Promise<unknown>): void {
    this.queue
      .run(sessionId, work)
      .catch((error) => logFailure('queued session write failed', error));
  }

  /** Returns the new record, or undefined if nothing was written. */
  async change(
    sessionId: string,
    change: (stored: Session) => Session | null,
  ): Promise<Session | undefined> {
    const [written] = await this.options.store.changeSessions([sessionId], (_, stored) => {
      const next = stored && change(stored);
      return next ? normalizeSession(next) : null;
    });
    if (written) await this.publish(sessionId);
    return written;
  }

  /** Stores a session that a screen has created or changed, without the activity, which may be outdated. */
  async save({ activity: _, ...session }: Session): Promise<void> {
    const { lastActivityAt, lastUserMessageAt, lastVisibleEventAt } = session;
    await this.options.store.changeSessions([session.id], (_id, stored) => {
      if (!stored) return normalizeSession(session);
      // If the stored record is newer, the first merge ignores the screen's fields. The second one takes these
      // times all the same, because the screen has just set them.
      const times = { lastActivityAt, lastUserMessageAt, lastVisibleEventAt };
      const changed = withDraftChanges(stored, session);
      // The screen's copy may be older than a change that waits.
      const copy = withOwnValues(changed, session);
      return mergeSessionPatch(mergeSessionPatch(changed, copy), times);
    });
  }

  /** Merges a session from a relay event. The activity of a stored session is left to `SessionActivities`. */
  async mergeEvent(report: SessionReport): Promise<ReportOutcome> {
    const found: { stored?: Session; outcome: ReportOutcome } = { outcome: 'drop' };
    const [written] = await this.options.store.changeSessions([report.id], (_, stored) => {
      const verdict = judgeSessionReport(stored, report);
      if (verdict !== 'merge') {
        found.outcome = verdict;
        return null;
      }
      const merged = this.mergeReport(stored, report);
      if (merged.deletedAt) found.outcome = 'deleted';
      else found.outcome = isOlderThan(report, stored) ? 'late' : 'merged';
      found.stored = stored;
      return merged.deletedAt ? null : merged;
    });
    if (written) await this.announce(written, found.stored);
    return found.outcome;
  }

  async mergeUserState(sessionId: string, userState: SessionUserState | null): Promise<void> {
    await this.change(sessionId, (stored) =>
      this.mergeReport(stored, { id: sessionId, userState }),
    );
  }

  /** Merges a whole record that was fetched because an event could not be merged. */
  async storeFetched(record: Session): Promise<void> {
    const found: { stored?: Session } = {};
    const [written] = await this.options.store.changeSessions([record.id], (_, stored) => {
      found.stored = stored;
      return this.mergeReport(stored, record);
    });
    if (found.stored) incrementRuntimeMetric('sync.session_realtime_repair');
    if (written) await this.announce(written, found.stored);
  }

  /** Merges the sessions of a list. Returns the ids of those that have changed; they are not shown yet. */
  async mergeList(reports: readonly SessionReport[]): Promise<string[]> {
    const { store } = this.options;
    const byId = new Map<string, SessionReport[]>();
    for (const report of reports) byId.set(report.id, [...(byId.get(report.id) ?? []), report]);
    const written = await store.changeSessions([...byId.keys()], (id, stored) => {
      let merged = stored;
      for (const report of byId.get(id) ?? []) {
        if (merged || (report.machineId && report.userId))
          merged = this.mergeReport(merged, report);
        else console.warn(`[read] dropped session ${id.slice(0, 8)}: no machine or no user`);
      }
      return merged ?? null;
    });
    return written.map(({ id }) => id);
  }

  /**
   * Call this after sessions of a list were stored. Shows the given sessions, or all listed ones, and lets the
   * replica fetch their new messages. Removes no session from the screens.
   */
  async announceList(sessionIds?: readonly string[]): Promise<void> {
    if (sessionIds?.length === 0) return;
    await this.show(sessionIds);
    this.options.onChange.onSessionIndexTargetChange();
  }

  /** Only shows the given sessions, or all listed ones. */
  async show(sessionIds?: readonly string[]): Promise<void> {
    const { store, onChange } = this.options;
    const sessions = await store.getSessions(sessionIds).catch(() => []);
    if (sessions.length > 0)
      onChange.onSessionBatchUpdate(sessions.map(this.activities.withNewestActivity));
  }

  /** Shows one session, unless lists leave it out. */
  async publish(sessionId: string): Promise<void> {
    const stored = await this.options.store.getSession(sessionId).catch(() => undefined);
    const session = stored && this.activities.withNewestActivity(stored);
    if (session && isProjectVisibleSession(session)) this.options.onChange.onSessionUpdate(session);
  }

  /** Shows exactly the stored sessions. All others disappear from the screens. */
  async publishAll(): Promise<void> {
    const show = await this.readStored();
    show?.();
  }

  /** Returns the function that shows the stored sessions, or null if they can't be read. */
  async readStored(): Promise<(() => void) | null> {
    const sessions = await this.options.store.getSessions().catch(() => null);
    if (!sessions) return null;
    this.activities.recall(sessions);
    return () => {
      const current = sessions.map(this.activities.withNewestActivity);
      this.options.onChange.onSessionsChange(current.filter(isProjectVisibleSession));
    };
  }

  /** Like `announceList`, for one session. If lists now leave the session out, the screens remove it. */
  private async announce(session: Session, before?: Session): Promise<void> {
    const { onChange } = this.options;
    const { withNewestActivity } = this.activities;
    if (!before) incrementRuntimeMetric('sync.session_realtime_insert');
    onChange.onSessionIndexTargetChange();
    const current = withNewestActivity(session);
    if (isProjectVisibleSession(current)) await this.publish(session.id);
    else if (before && isProjectVisibleSession(withNewestActivity(before)))
      onChange.onSessionUpdate(current);
  }
}
