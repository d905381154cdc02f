import { readList } from '@/model/read/answers';
import * as read from '@/model/read/fields';
import { activityFields } from '@/model/read/readSession';
import { incrementRuntimeMetric } from '@/model/session/runtimeMetrics';
import {
  activityProjectionEqual,
  type Session,
  type SessionActivity,
} from '@/model/session/session';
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
  /** When the activity was last shown and stored, by `performance.now`. */
  shownAt: number;
}

/**
 * The activity of each session: what its agent is doing right now. Screens show a new activity at once, and
 * the database is written later. So a record from the database may have an old activity. Call
 * `withNewestActivity` before such a record is shown or written.
 */
export class SessionActivities {
  private readonly newest = new Map<string, KnownActivity>();
  private reportCount = 0;
  private readonly saving = replicaLoop<string[]>({
    pass: (requested) => this.store(requested.flat()),
    onFailure: (error) => logFailure('storing the activities failed', error),
  });

  constructor(
    private readonly options: Pick<SyncEngineOptions, 'store' | 'api' | 'onChange'>,
    /** Settles when the database is ready. Before that, the engine may still empty the tables. */
    private readonly open: () => Promise<void>,
    private readonly readNewestSessions: () => Promise<void>,
  ) {}

  /**
   * Returns a number for a report that is handled later. Reports that arrive in the meantime get higher
   * numbers, and so count as newer.
   */
  newReportNumber(): number {
    this.reportCount += 1;
    return this.reportCount;
  }

  /** Shows and stores an activity, unless a newer report was already handled. */
  report(
    sessionId: string,
    activity: SessionActivity | null,
    reportNumber = this.newReportNumber(),
  ): void {
    const known = this.newest.get(sessionId);
    if (known && known.reportNumber > reportNumber) return;
    const now = performance.now();
    const looksAlike = known && activityProjectionEqual(known.activity, activity);
    if (looksAlike && now - known.shownAt < ACTIVITY_CHECKPOINT_MS) {
      this.newest.set(sessionId, { ...known, activity, reportNumber });
      return;
    }
    this.newest.set(sessionId, { activity, reportNumber, shownAt: now });
    this.options.onChange.onSessionActivity(sessionId, activity);
    void this.saving.request([sessionId]);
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
    const { api, store } = this.options;
    const requestNumber = this.newReportNumber();
    const listed = readList(await api('/sessions/activities'), 'activities', readListedActivity);
    const running = new Map(listed.map(({ sessionId, ...activity }) => [sessionId, activity]));
    const ran = [...this.newest].flatMap(([id, { activity }]) => (activity ? id : []));
    // If an activity of the list is unreadable, it may belong to any session. So no run counts as ended.
    const maybeEnded = listed.dropped ? [] : [...ran, ...(await store.getWorkingSessionIds())];
    for (const id of new Set([...running.keys(), ...maybeEnded])) {
      this.report(id, running.get(id) ?? null, requestNumber);
    }
  }

  forget(sessionIds: Iterable<string> = this.newest.keys()): void {
    for (const id of sessionIds) this.newest.delete(id);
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
    for (const id of missing) {
      console.log(
        `[SyncEngine] handleSessionActivity: session ${id.slice(0, 8)} not in local store, backfilling`,
      );
    }
    if (missing.size > 0) void this.readNewestSessions();
  }
}
