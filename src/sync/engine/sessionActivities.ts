import type { ChatQueueSnapshot } from '@/model/message/chatMessage';
import { readList } from '@/model/read/answers';
import * as read from '@/model/read/fields';
import { activityFields } from '@/model/read/readSession';
import { incrementRuntimeMetric } from '@/model/session/runtimeMetrics';
import {
  activityProjectionEqual,
  getLiveSessionActivitySnapshot,
  SESSION_ACTIVITY_STALE_MS,
  type Session,
  type SessionActivity,
} from '@/model/session/session';
import { isWaitingWorker } from '@/model/session/sessionList';
import { toMs } from '@/model/text/time';
import { serviceNow } from '@/service/http/serviceClock';
import { logFailure } from '@/sync/engine/logFailure';
import type { SyncEngineOptions } from '@/sync/engine/syncTypes';
import { replicaLoop } from '@/sync/replica/replicaLoop';

/** If only the time of an activity changes, the new time is shown and stored at most this often. */
const ACTIVITY_CHECKPOINT_MS = 60_000;

const readListedActivity = read.record<SessionActivity & { sessionId: string }>({
  ...activityFields,
  sessionId: read.id,
});

interface KnownActivity {
  activity: SessionActivity | null;
  /** The number of the report that had this activity. See `newReportNumber`. */
  reportNumber: number;
  /** The activity that screens and database have. */
  shown: SessionActivity | null;
  /** When it was shown and stored, by `performance.now`. */
  shownAt: number;
  /** The connection during which it was shown. `performance.now` may stand still while a phone sleeps. */
  shownOver: number | null;
  /** The activity of a run that ended with a restart of the machine. The service may go on listing it. */
  aborted?: SessionActivity;
}

const isSameReport = (a?: SessionActivity | null, b?: SessionActivity | null): boolean =>
  !!a && !!b && a.runId === b.runId && a.updatedAt === b.updatedAt;

/**
 * The activity of each session: what its agent is doing right now. Screens show a new activity at once, and
 * the database is written later. So a record from the database may have an old activity. Call
 * `withNewestActivity` before such a record is shown or written.
 */
export class SessionActivities {
  private readonly newest = new Map<string, KnownActivity>();
  private reportCount = 0;
  /** The relay's connection over which all activities were last read from the service. */
  private readOver: number | null = null;
  private readonly saving = replicaLoop<string[]>({
    pass: (requested) => this.store(requested.flat()),
    onFailure: (error) => logFailure('storing the activities failed', error),
  });

  constructor(
    private readonly options: Pick<SyncEngineOptions, 'store' | 'api' | 'onChange' | 'connectedAt'>,
    /** Settles when the database is ready. Before that, the engine may still empty the tables. */
    private readonly open: () => Promise<void>,
    private readonly readNewestSessions: () => Promise<void>,
    private readonly showSessions: (sessionIds: readonly string[]) => Promise<void>,
  ) {}

  /**
   * Returns a number for a report that is handled later. Reports that arrive in the meantime get higher
   * numbers, and so count as newer.
   */
  newReportNumber(): number {
    this.reportCount += 1;
    return this.reportCount;
  }

  /** Handles an activity that the relay has reported, unless a newer report was already handled. */
  report(sessionId: string, activity: SessionActivity | null, reportNumber?: number): void {
    this.show(sessionId, activity && { ...activity, heardAt: Date.now() }, reportNumber);
  }

  /**
   * Handles what a machine says about the queue of a session. An agent may work for a long time without a new
   * report of its activity. As long as the machine says that the agent is busy, its last activity still counts.
   * If the agent is not busy, and nothing was heard of the activity for a while, its run has ended with a restart
   * of the machine. The answer names no run, so a list of activities that was requested before still counts.
   */
  onQueue({ sessionId, busy }: Pick<ChatQueueSnapshot, 'sessionId' | 'busy'>): void {
    const known = this.newest.get(sessionId);
    if (!known?.activity || busy === undefined) return;
    const { activity, reportNumber } = known;
    const { heardAt = 0 } = activity;
    const now = Date.now();
    if (busy) this.show(sessionId, { ...activity, heardAt: now }, reportNumber);
    else if (now - heardAt > SESSION_ACTIVITY_STALE_MS) {
      this.show(sessionId, null, reportNumber);
      this.newest.set(sessionId, { ...this.known(sessionId), aborted: activity });
    }
  }

  /** The record with the newest activity of its session. */
  readonly withNewestActivity = (session: Session): Session => {
    const known = this.newest.get(session.id);
    return known ? { ...session, activity: known.activity } : session;
  };

  /** Stores the activities that were not stored within the last minute. Their times may have changed since. */
  async flush(): Promise<void> {
    const now = performance.now();
    const due = [...this.newest].filter(
      ([, { shownAt }]) => now - shownAt >= ACTIVITY_CHECKPOINT_MS,
    );
    await this.saving.request(due.map(([id]) => id));
  }

  /** Fetches all activities from the service. */
  async refresh(): Promise<void> {
    const { api, store, connectedAt } = this.options;
    const requestNumber = this.newReportNumber();
    const connection = connectedAt();
    const answer = await api('/sessions/activities');
    const listed = readList(answer, 'activities', readListedActivity);
    const running = new Map(listed.map(({ sessionId, ...activity }) => [sessionId, activity]));
    const ran = [...this.newest].flatMap(([id, { activity }]) => (activity ? id : []));
    // If an activity of the list is unreadable, it may belong to any session. So no run counts as ended.
    const maybeEnded = listed.dropped ? [] : [...ran, ...(await store.getWorkingSessionIds())];
    for (const id of new Set([...running.keys(), ...maybeEnded])) {
      const activity = running.get(id);
      const heard = activity ? this.dated(id, activity) : null;
      this.show(id, heard, requestNumber);
    }
    this.readOver = connection;
  }

  /**
   * Returns what the agent is doing now. A run may have ended unnoticed while the app was not connected, so after
   * each break of the connection the service is asked first. Fails if the service doesn't answer.
   */
  async readCurrent(sessionId: string): Promise<SessionActivity | null> {
    const connection = this.options.connectedAt();
    if (connection === null || this.readOver !== connection) await this.refresh();
    return this.newest.get(sessionId)?.activity ?? null;
  }

  forget(sessionIds: Iterable<string> = this.newest.keys()): void {
    for (const id of sessionIds) this.newest.delete(id);
  }

  private known = (sessionId: string): KnownActivity =>
    this.newest.get(sessionId) ?? {
      activity: null,
      reportNumber: 0,
      shown: null,
      shownAt: Number.NEGATIVE_INFINITY,
      shownOver: null,
    };

  /** Shows and stores an activity, unless a newer report was already handled. */
  private show(
    sessionId: string,
    activity: SessionActivity | null,
    reportNumber = this.newReportNumber(),
  ): void {
    const known = this.known(sessionId);
    if (known.reportNumber > reportNumber) return;
    const now = performance.now();
    const shownOver = this.options.connectedAt();
    const isShown =
      activityProjectionEqual(known.shown, activity) &&
      now - known.shownAt < ACTIVITY_CHECKPOINT_MS &&
      known.shownOver === shownOver &&
      !!getLiveSessionActivitySnapshot(known.shown) === !!getLiveSessionActivitySnapshot(activity);
    const next = { ...known, activity, reportNumber };
    this.newest.set(
      sessionId,
      isShown ? next : { ...next, shown: activity, shownAt: now, shownOver },
    );
    if (isShown) return;
    this.options.onChange.onSessionActivity(sessionId, activity);
    void this.saving.request([sessionId]);
  }

  /**
   * Adds to an activity that the service has just listed when this device heard of it, or would have heard of it.
   */
  private dated(sessionId: string, listed: SessionActivity): SessionActivity | null {
    const { activity: known, aborted } = this.known(sessionId);
    if (isSameReport(aborted, listed)) return null;
    const now = Date.now();
    if (known?.heardAt && isSameReport(known, listed)) {
      // If the device's clock was put back since, the activity counts as heard of now.
      return { ...listed, heardAt: Math.min(known.heardAt, now) };
    }
    const answeredAt = serviceNow();
    const age = Math.max(0, answeredAt - (toMs(listed.updatedAt) || answeredAt));
    return { ...listed, heardAt: now - age };
  }

  private async store(sessionIds: string[]): Promise<void> {
    await this.open();
    const missing = new Set<string>();
    const written = await this.options.store.changeSessions(sessionIds, (id, stored) => {
      if (!stored) missing.add(id);
      return stored ? this.withNewestActivity(stored) : null;
    });
    if (written.length > 0) {
      incrementRuntimeMetric('storage.activity_checkpoint_transactions');
      incrementRuntimeMetric('storage.activity_checkpoint_sessions', written.length);
    }
    // Some workers are in the lists only while they wait, so the screens don't have their records yet.
    const waiting = written.filter(isWaitingWorker);
    if (waiting.length > 0) await this.showSessions(waiting.map(({ id }) => id));
    for (const id of missing) {
      console.log(
        `[SyncEngine] handleSessionActivity: session ${id.slice(0, 8)} not in local store, backfilling`,
      );
    }
    if (missing.size > 0) void this.readNewestSessions();
  }
}
