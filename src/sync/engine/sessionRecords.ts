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

/** "late": the stored record is newer. "repair": the whole record has to be fetched. */
type ReportOutcome = 'taken' | 'late' | 'drop' | 'repair' | 'deleted';

/** A change of the user's own state of a session, and the fields that it sets. */
interface UserChange {
  sessionId: string;
  fields: readonly ('pinnedAt' | 'manualUnread' | 'lastReadAt')[];
}

const isOlderThan = (report: SessionReport, held?: Session): boolean =>
  report.indexRevision != null && report.indexRevision < (held?.indexRevision ?? 0);

/**
 * The session records of the local index. Each change reads, merges and writes its record in one
 * transaction; work that also waits for the service takes its turn in the session's own queue.
 */
export class SessionRecords {
  private readonly turns = keyedQueue();
  private readonly mergeReport: ReturnType<typeof createReportMerger>;
  private readonly userChangesOnTheirWay = new Set<UserChange>();

  constructor(
    private readonly options: Pick<SyncEngineOptions, 'store' | 'onChange'>,
    private readonly activities: Pick<SessionActivities, 'over'>,
  ) {
    this.mergeReport = createReportMerger(activities);
  }

  /** Starts work that runs after everything that was started before for the same session. */
  start(sessionId: string, work: () => Promise<unknown>): void {
    this.turns
      .run(sessionId, work)
      .catch((error) => logFailure('queued session write failed', error));
  }

  /** Returns the record as written, or nothing when there was none or nothing to change. */
  async change(
    sessionId: string,
    change: (held: Session) => Session | null,
  ): Promise<Session | undefined> {
    const [written] = await this.options.store.changeSessions([sessionId], (_, held) => {
      const next = held && change(held);
      return next ? normalizeSession(next) : null;
    });
    if (written) await this.publish(sessionId);
    return written;
  }

  /** Until the user's change has been sent, a list from the service does not overwrite it. */
  async keepingUserChange(change: UserChange, send: () => Promise<void>): Promise<void> {
    this.userChangesOnTheirWay.add(change);
    await send().finally(() => this.userChangesOnTheirWay.delete(change));
  }

  /** The listed session without the fields that the user is changing here. The other fields may be news. */
  private withoutOwnChanges(listed: SessionReport): SessionReport {
    const userState = listed.userState && { ...listed.userState };
    for (const { sessionId, fields } of this.userChangesOnTheirWay) {
      if (sessionId !== listed.id) continue;
      if (!userState) return { ...listed, userState: undefined };
      for (const field of fields) userState[field] = undefined;
    }
    return { ...listed, userState };
  }

  /** Stores a session that a screen has made or changed, but not its activity, which may be old there. */
  async save({ activity: _, ...session }: Session): Promise<void> {
    const { lastActivityAt, lastUserMessageAt, lastVisibleEventAt } = session;
    await this.options.store.changeSessions([session.id], (_id, held) => {
      if (!held) return normalizeSession(session);
      // The stored record may be newer than the screen's, but these times are of what was done just now.
      const times = { lastActivityAt, lastUserMessageAt, lastVisibleEventAt };
      return mergeSessionPatch(mergeSessionPatch(held, session), times);
    });
  }

  /** Merges one report of the relay, without the activity of a session that is stored already. */
  async takeEvent(report: SessionReport): Promise<ReportOutcome> {
    const found: { held?: Session; outcome: ReportOutcome } = { outcome: 'drop' };
    const [written] = await this.options.store.changeSessions([report.id], (_, held) => {
      const verdict = judgeSessionReport(held, report);
      if (verdict !== 'merge') {
        found.outcome = verdict;
        return null;
      }
      const merged = this.mergeReport(held, report);
      if (merged.deletedAt) found.outcome = 'deleted';
      else found.outcome = isOlderThan(report, held) ? 'late' : 'taken';
      found.held = held;
      return merged.deletedAt ? null : merged;
    });
    if (found.outcome === 'taken') this.options.onChange.onSessionsReported([report]);
    if (written) await this.announce(written, found.held);
    return found.outcome;
  }

  async takeUserState(sessionId: string, userState: SessionUserState | null): Promise<void> {
    await this.change(sessionId, (held) => this.mergeReport(held, { id: sessionId, userState }));
  }

  /** Stores the exact record, fetched because a report could not be merged. */
  async takeExact(record: Session): Promise<void> {
    const found: { held?: Session } = {};
    const [written] = await this.options.store.changeSessions([record.id], (_, held) => {
      found.held = held;
      return this.mergeReport(held, record);
    });
    this.options.onChange.onSessionsReported([record]);
    if (found.held) incrementRuntimeMetric('sync.session_realtime_repair');
    if (written) await this.announce(written, found.held);
  }

  /** Merges the records of an answer. Returns the ids of those that have changed, to be shown later. */
  async takeList(reports: readonly SessionReport[]): Promise<string[]> {
    const { store } = this.options;
    const byId = new Map<string, SessionReport[]>();
    for (const report of reports) byId.set(report.id, [...(byId.get(report.id) ?? []), report]);
    const written = await store.changeSessions([...byId.keys()], (id, stored) => {
      let held = stored;
      for (const listed of byId.get(id) ?? []) {
        const report = held ? this.withoutOwnChanges(listed) : listed;
        if (held || (report.machineId && report.userId)) held = this.mergeReport(held, report);
        else console.warn(`[read] dropped session ${id.slice(0, 8)}: no machine or no user`);
      }
      return held ?? null;
    });
    this.options.onChange.onSessionsReported(reports);
    return written.map(({ id }) => id);
  }

  /** Shows the changed sessions of a list at once. */
  async announceList(sessionIds: readonly string[]): Promise<void> {
    if (sessionIds.length > 0) await this.announceAll(sessionIds);
  }

  /** Without ids, shows every listed session. Removes none from the screens. */
  async announceAll(sessionIds?: readonly string[]): Promise<void> {
    await this.show(sessionIds);
    this.options.onChange.onSessionIndexTargetChange();
  }

  async show(sessionIds?: readonly string[]): Promise<void> {
    const { store, onChange } = this.options;
    const sessions = await store.getSessions(sessionIds).catch(() => []);
    if (sessions.length > 0) onChange.onSessionBatchUpdate(sessions.map(this.activities.over));
  }

  async publish(sessionId: string): Promise<void> {
    const session = await this.options.store.getSession(sessionId).catch(() => undefined);
    if (!session || !isProjectVisibleSession(session)) return;
    this.options.onChange.onSessionUpdate(this.activities.over(session));
  }

  async publishAll(): Promise<void> {
    const show = await this.readStored();
    show?.();
  }

  /** Returns the function that shows the stored sessions; null when they can't be read. */
  async readStored(): Promise<(() => void) | null> {
    const sessions = await this.options.store.getSessions().catch(() => null);
    const visible = sessions?.filter(isProjectVisibleSession);
    if (!visible) return null;
    return () => this.options.onChange.onSessionsChange(visible.map(this.activities.over));
  }

  private async announce(session: Session, before?: Session): Promise<void> {
    const { onChange } = this.options;
    if (!before) incrementRuntimeMetric('sync.session_realtime_insert');
    onChange.onSessionIndexTargetChange();
    if (isProjectVisibleSession(session)) await this.publish(session.id);
    else if (before && isProjectVisibleSession(before)) onChange.onSessionUpdate(session);
  }
}
