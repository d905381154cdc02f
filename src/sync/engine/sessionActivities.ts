import { readList } from '@/model/read/answers';
import * as read from '@/model/read/fields';
import { activityFields } from '@/model/read/readSession';

import { incrementRuntimeMetric } from '@/model/session/runtimeMetrics';
import {
  activityProjectionEqual,
  type Session,
  type SessionActivity,
} from '@/model/session/session';
import type { SessionRecords } from '@/sync/engine/sessionRecords';
import type { SyncEngineOptions } from '@/sync/engine/syncTypes';

/** While only the time of an activity moves, it is stored this often. */
const ACTIVITY_CHECKPOINT_MS = 60_000;

const readListedActivity = read.record<SessionActivity & { sessionId: string }>({
  ...activityFields,
  sessionId: read.id,
});

interface KnownActivity {
  activity: SessionActivity | null;
  /** Epoch milliseconds of the last write. */
  storedAt: number;
  /** The number of the event that told it. */
  heard: number;
}

/** What runs in which session right now. Machines report it often, so most reports stay in memory. */
export class SessionActivities {
  private readonly known = new Map<string, KnownActivity>();
  private heard = 0;

  constructor(
    private readonly options: Pick<SyncEngineOptions, 'store' | 'api'>,
    private readonly records: SessionRecords,
    private readonly findMissing: () => Promise<void>,
  ) {}

  async takeEvent(sessionId: string, activity: SessionActivity | null): Promise<void> {
    this.heard += 1;
    const { heard } = this;
    const known = this.known.get(sessionId);
    const now = performance.now();
    const looksAlike = known && activityProjectionEqual(known.activity, activity);
    if (looksAlike && now - known.storedAt < ACTIVITY_CHECKPOINT_MS) {
      this.known.set(sessionId, { ...known, activity, heard });
      return;
    }
    if (!known && !(await this.isHere(sessionId))) return;
    this.known.set(sessionId, { activity, storedAt: now, heard });
    await this.records.change(sessionId, (held) => ({ ...held, activity }));
  }

  /** Stores the times that have been in memory alone for a while. */
  async flush(): Promise<void> {
    const now = performance.now();
    const due = [...this.known].filter(
      ([, { storedAt }]) => now - storedAt >= ACTIVITY_CHECKPOINT_MS,
    );
    const written = await this.options.store
      .changeSessions(
        due.map(([id]) => id),
        (id, held) => {
          const known = this.known.get(id);
          return held && known ? { ...held, activity: known.activity } : null;
        },
      )
      .catch(() => null);
    if (!written) return;
    for (const [, activity] of due) activity.storedAt = now;
    await this.announce(written, 'checkpoint');
  }

  /** Brings all sessions in line with the service's list, except where an event was faster. */
  async refresh(): Promise<void> {
    const { api, store } = this.options;
    const asked = this.heard;
    const listed = readList(await api('/sessions/activities'), 'activities', readListedActivity);
    const running = new Map(listed.map(({ sessionId, ...activity }) => [sessionId, activity]));
    const isOlder = (id: string) => (this.known.get(id)?.heard ?? 0) <= asked;
    for (const id of this.known.keys()) if (isOlder(id)) this.known.delete(id);
    const maybeEnded = listed.dropped ? [] : await store.getWorkingSessionIds();
    const written = await store.changeSessions([...running.keys(), ...maybeEnded], (id, held) => {
      if (!held || !isOlder(id)) return null;
      return { ...held, activity: running.get(id) ?? null };
    });
    await this.announce(written, 'recovery');
  }

  forget(sessionIds: Iterable<string> = this.known.keys()): void {
    for (const id of sessionIds) this.known.delete(id);
  }

  private async announce(written: Session[], occasion: 'checkpoint' | 'recovery'): Promise<void> {
    if (written.length === 0) return;
    incrementRuntimeMetric(`storage.activity_${occasion}_transactions`);
    incrementRuntimeMetric(`storage.activity_${occasion}_sessions`, written.length);
    await this.records.announceList(written.map(({ id }) => id));
  }

  private async isHere(sessionId: string): Promise<boolean> {
    const find = () => this.options.store.getSessionSyncTarget(sessionId).catch(() => undefined);
    if (await find()) return true;
    console.log(
      `[SyncEngine] handleSessionActivity: session ${sessionId.slice(0, 8)} not in local store, backfilling`,
    );
    await this.findMissing();
    return !!(await find());
  }
}
