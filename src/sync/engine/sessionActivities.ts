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

/** While only the time of an activity moves, it is shown and stored this often. */
const ACTIVITY_CHECKPOINT_MS = 60_000;

const readListedActivity = read.record<SessionActivity & { sessionId: string }>({
  ...activityFields,
  sessionId: read.id,
});

interface KnownActivity {
  activity: SessionActivity | null;
  /** Its place in the order in which the service's news came in. */
  place: number;
  /** When it was last shown and given to the database, by `performance.now`. */
  shownAt: number;
}

/**
 * What runs in which session right now. The screens hear of it at once, and the database is written
 * behind: whoever shows or writes a record from there lays the newest activity `over` it.
 */
export class SessionActivities {
  private readonly newest = new Map<string, KnownActivity>();
  private places = 0;
  private readonly saving = replicaLoop<string[]>({
    pass: (requested) => this.store(requested.flat()),
    onFailure: (error) => logFailure('storing what runs failed', error),
  });

  constructor(
    private readonly options: Pick<SyncEngineOptions, 'store' | 'api' | 'onChange'>,
    /** Settles when the start no longer empties the tables. */
    private readonly open: () => Promise<void>,
    private readonly findMissing: () => Promise<void>,
  ) {}

  /** For news that has come in and can be taken only later. */
  takePlace(): number {
    this.places += 1;
    return this.places;
  }

  /** Does nothing when something newer has come in since the given place. */
  take(sessionId: string, activity: SessionActivity | null, place = this.takePlace()): void {
    const known = this.newest.get(sessionId);
    if (known && known.place > place) return;
    const now = performance.now();
    const looksAlike = known && activityProjectionEqual(known.activity, activity);
    if (looksAlike && now - known.shownAt < ACTIVITY_CHECKPOINT_MS) {
      this.newest.set(sessionId, { ...known, activity, place });
      return;
    }
    this.newest.set(sessionId, { activity, place, shownAt: now });
    this.options.onChange.onSessionActivity(sessionId, activity);
    void this.saving.request([sessionId]);
  }

  /** The record with what runs now. */
  readonly over = (session: Session): Session => {
    const known = this.newest.get(session.id);
    return known ? { ...session, activity: known.activity } : session;
  };

  /** Stores the times that have been in memory alone for a while. */
  async flush(): Promise<void> {
    const now = performance.now();
    const due = [...this.newest].filter(
      ([, { shownAt }]) => now - shownAt >= ACTIVITY_CHECKPOINT_MS,
    );
    await this.saving.request(due.map(([id]) => id));
  }

  /** Brings all sessions in line with the service's list, except where an event was faster. */
  async refresh(): Promise<void> {
    const { api, store } = this.options;
    const asked = this.takePlace();
    const listed = readList(await api('/sessions/activities'), 'activities', readListedActivity);
    const running = new Map(listed.map(({ sessionId, ...activity }) => [sessionId, activity]));
    const ran = [...this.newest].flatMap(([id, { activity }]) => (activity ? id : []));
    const maybeEnded = listed.dropped ? [] : [...ran, ...(await store.getWorkingSessionIds())];
    for (const id of new Set([...running.keys(), ...maybeEnded])) {
      const isOlder = (this.newest.get(id)?.place ?? 0) < asked;
      if (isOlder) this.take(id, running.get(id) ?? null);
    }
  }

  forget(sessionIds: Iterable<string> = this.newest.keys()): void {
    for (const id of sessionIds) this.newest.delete(id);
  }

  private async store(sessionIds: string[]): Promise<void> {
    await this.open();
    const missing = new Set<string>();
    const written = await this.options.store.changeSessions(sessionIds, (id, held) => {
      if (!held) missing.add(id);
      return held ? this.over(held) : null;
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
    if (missing.size > 0) void this.findMissing();
  }
}
