import { backoff } from '@/model/async/backoff';
import { readMember } from '@/model/read/answers';
import { readSessionReport } from '@/model/read/readSession';
import { incrementRuntimeMetric } from '@/model/session/runtimeMetrics';
import { isCompleteSessionProjection } from '@/model/session/session';
import { logFailure } from '@/sync/engine/logFailure';
import type { SessionRecords } from '@/sync/engine/sessionRecords';
import type { SyncEngineOptions } from '@/sync/engine/syncTypes';

interface Repair {
  /** The newest revision that an event has named. */
  revision: number;
  failures: number;
  timer?: ReturnType<typeof setTimeout>;
}

/** Fetches the whole record of a session if one of its changes was missed. Repeats this until it succeeds. */
export class SessionRepairs {
  private readonly repairs = new Map<string, Repair>();
  private isStopped = false;

  constructor(
    private readonly options: Pick<SyncEngineOptions, 'store' | 'api'>,
    private readonly records: SessionRecords,
    private readonly readNewestSessions: () => Promise<void>,
  ) {}

  /**
   * Never fails. Call this from the session's queue, so that later changes are merged into the new record.
   */
  async repair(sessionId: string, revision = 0): Promise<void> {
    const repair = this.repairs.get(sessionId) ?? { revision, failures: 0 };
    repair.revision = Math.max(repair.revision, revision);
    this.repairs.set(sessionId, repair);
    try {
      const answer = await this.options.api(`/sessions/index/${encodeURIComponent(sessionId)}`);
      const session = readMember(answer, 'session', readSessionReport);
      if (!isCompleteSessionProjection(session)) {
        throw new Error('incomplete session index repair projection');
      }
      await this.records.storeFetched(session);
      this.cancel(sessionId);
      incrementRuntimeMetric('sync.session_repair_succeeded');
    } catch (error) {
      incrementRuntimeMetric('sync.session_repair_failed');
      logFailure(`exact session repair failed for ${sessionId.slice(0, 8)}`, error);
      await this.readNewestSessions();
      if (await this.isResolved(sessionId, repair)) this.cancel(sessionId);
      else this.schedule(sessionId, repair);
    }
  }

  cancel(sessionId: string): void {
    clearTimeout(this.repairs.get(sessionId)?.timer);
    this.repairs.delete(sessionId);
  }

  stop(): void {
    this.isStopped = true;
    for (const sessionId of this.repairs.keys()) this.cancel(sessionId);
  }

  private async isResolved(sessionId: string, { revision }: Repair): Promise<boolean> {
    const { store } = this.options;
    const deletion = await store.getSessionDeletion(sessionId).catch(() => undefined);
    if (deletion?.state === 'confirmed') return true;
    const session = await store.getSessionSyncTarget(sessionId).catch(() => undefined);
    return !!session && (session.indexRevision ?? 0) >= revision;
  }

  private schedule(sessionId: string, repair: Repair): void {
    const isCancelled = this.repairs.get(sessionId) !== repair;
    if (this.isStopped || isCancelled || repair.timer) return;
    const delay = backoff(repair.failures, { baseMs: 1000, maxMs: 30_000 });
    repair.failures += 1;
    repair.timer = setTimeout(() => {
      repair.timer = undefined;
      this.records.enqueue(sessionId, () => this.repair(sessionId));
    }, delay);
    incrementRuntimeMetric('sync.session_repair_retry_scheduled');
  }
}
