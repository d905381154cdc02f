import { keyedQueue } from '@/model/async/keyedQueue';
import { singleFlight } from '@/model/async/singleFlight';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { incrementRuntimeMetric } from '@/model/session/runtimeMetrics';
import type { Session } from '@/model/session/session';
import type { SessionRecords } from '@/sync/engine/sessionRecords';
import type { SyncEngineOptions } from '@/sync/engine/syncTypes';
import {
  afterRequest,
  type SessionChange,
  watermarkOf,
  withChange,
} from '@/sync/engine/waitingChanges';

/**
 * Sends the changes of a session one after the other, so that the service keeps the last one. All engines
 * share this queue, since a request of an earlier engine may still be running.
 */
const sending = keyedQueue();

const isFinalRefusal = (error: unknown): boolean =>
  [400, 403, 404].includes(apiErrorStatus(error) ?? 0);

/**
 * The user's own changes of sessions, such as pins and read marks. A change is stored on this device first and then
 * sent. If sending fails, the change waits and is sent again later (`waitingChanges.ts`). If the service refuses the
 * change, the old value returns. Only a read mark stays, and is sent again by the next full pass.
 */
export class OwnSessionChanges {
  /** Sessions whose read mark was refused when it was repeated. */
  private readonly refused = new Set<string>();

  constructor(
    private readonly options: Pick<SyncEngineOptions, 'store' | 'change'>,
    private readonly records: SessionRecords,
  ) {}

  async update(sessionId: string, change: SessionChange): Promise<void> {
    this.refused.delete(sessionId);
    const written = await this.records.change(sessionId, (session) => withChange(session, change));
    if (written) return this.sendWaiting(sessionId);
    // If the session is not stored, the database may have lost the record. So the change is sent all the
    // same, unless the session was deleted.
    if (await this.options.store.getSessionDeletion(sessionId)) return;
    await sending.run(sessionId, () =>
      this.request('PATCH /sessions/:sessionId/user-state', sessionId, change),
    );
  }

  forgetRefusals(): void {
    this.refused.clear();
  }

  /** Sends the changes that the service has not confirmed. Never fails. */
  readonly retryPending = singleFlight(async (): Promise<void> => {
    for (const id of await this.options.store.getSessionIdsWithWaitingChanges().catch(() => [])) {
      if (this.refused.has(id)) continue;
      try {
        await this.sendWaiting(id);
        incrementRuntimeMetric('sync.read_watermark_retry_succeeded');
      } catch (error) {
        if (isFinalRefusal(error)) this.refused.add(id);
        incrementRuntimeMetric('sync.read_watermark_retry_failed');
      }
    }
  });

  /** Sends what waits when it is the session's turn. The changes of a draft session wait for its creation. */
  sendWaiting(sessionId: string): Promise<void> {
    return sending.run(sessionId, async () => {
      const session = await this.options.store.getSessionSyncTarget(sessionId);
      if (!session?.userState || session.localCreationState === 'draft') return;
      const { title, modelId, modelSource, userState } = session;
      const { waiting, readSyncPending, lastReadAt } = userState;
      const requests = await Promise.allSettled([
        this.send('PATCH /sessions/:sessionId', session, {
          ...(waiting?.title && { title }),
          ...(waiting?.modelId && { modelId, modelSource }),
        }),
        this.send('PATCH /sessions/:sessionId/user-state', session, {
          ...(waiting?.pinned && { pinned: !!userState.pinnedAt }),
          ...(waiting?.manualUnread && { manualUnread: !!userState.manualUnread }),
          ...(readSyncPending &&
            lastReadAt && { lastReadAt, readWatermark: watermarkOf(userState) }),
        }),
      ]);
      for (const request of requests) if (request.status === 'rejected') throw request.reason;
    });
  }

  private async send(path: Path, session: Session, change: SessionChange): Promise<void> {
    const fields = Object.keys(change);
    if (fields.length === 0) return;
    const end = (wasRefused: boolean) =>
      this.records.change(session.id, (now) => afterRequest(now, session, fields, wasRefused));
    try {
      await this.request(path, session.id, change);
    } catch (error) {
      if (isFinalRefusal(error)) await end(true);
      throw error;
    }
    // If this fails, the change is sent once more, which does no harm.
    await end(false).catch(() => {});
  }

  private async request(path: Path, sessionId: string, change: SessionChange): Promise<void> {
    await this.options.change((send) => send(path, { sessionId }, change), 'repeatable');
  }
}

type Path = 'PATCH /sessions/:sessionId' | 'PATCH /sessions/:sessionId/user-state';
