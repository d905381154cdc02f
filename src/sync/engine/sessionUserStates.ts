import { keyedQueue } from '@/model/async/keyedQueue';
import { singleFlight } from '@/model/async/singleFlight';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { incrementRuntimeMetric } from '@/model/session/runtimeMetrics';
import { mergeReadWatermark, type Session, type SessionUserState } from '@/model/session/session';
import { deepEqual } from '@/model/value/deepEqual';
import type { SessionRecords } from '@/sync/engine/sessionRecords';
import type { SyncEngineOptions } from '@/sync/engine/syncTypes';

/** How far the user has read a conversation. */
export interface ReadWatermark {
  bodyRevision: number;
  visibleMessageCount: number;
  lastVisibleMessageId: string | null;
  attentionCount: number;
  lastAttentionId: string | null;
}

export interface SessionUserStateChange {
  pinned?: boolean;
  manualUnread?: boolean;
  /** ISO time; null clears it. */
  lastReadAt?: string | null;
  readWatermark?: ReadWatermark;
}

/**
 * Sends the changes of a session one after the other, so that the service keeps the last one. All engines
 * share this queue, since a request of an earlier engine may still be running.
 */
const sending = keyedQueue();

/**
 * The user's own state of sessions: pins and read marks. A change is stored on this device first and then
 * sent. If sending fails, a read mark is sent again later, and a pin stays on this device only.
 */
export class SessionUserStates {
  /** Sessions whose read mark was refused when it was repeated. Only the next full pass sends it again. */
  private readonly refused = new Set<string>();

  constructor(
    private readonly options: Pick<SyncEngineOptions, 'store' | 'change'>,
    private readonly records: SessionRecords,
  ) {}

  async update(sessionId: string, change: SessionUserStateChange): Promise<void> {
    const now = new Date().toISOString();
    this.refused.delete(sessionId);
    await this.records.keepingUserChange({ sessionId, fields: changedFields(change) }, async () => {
      const written = await this.records.change(sessionId, (session) => ({
        ...session,
        userState: applyChange(session, change, now),
      }));
      // If the session is not stored, the database may have lost the record. So the change is sent all the
      // same, unless the session was deleted.
      if (!written && (await this.options.store.getSessionDeletion(sessionId))) return;
      await sending.run(sessionId, () => this.send(sessionId, change, written?.userState));
    });
  }

  forgetRefusals(): void {
    this.refused.clear();
  }

  /** Sends the read marks that the service has not confirmed. Never fails. */
  readonly retryPending = singleFlight(async (): Promise<void> => {
    for (const id of await this.options.store.getSessionIdsWithUnsentReadMark().catch(() => [])) {
      if (this.refused.has(id)) continue;
      try {
        await sending.run(id, () => this.sendStoredRead(id));
        incrementRuntimeMetric('sync.read_watermark_retry_succeeded');
      } catch (error) {
        if ([400, 403, 404].includes(apiErrorStatus(error) ?? 0)) this.refused.add(id);
        incrementRuntimeMetric('sync.read_watermark_retry_failed');
      }
    }
  });

  private async sendStoredRead(sessionId: string): Promise<void> {
    const state = (await this.options.store.getSessionSyncTarget(sessionId))?.userState;
    if (!state?.readSyncPending || !state.lastReadAt) return;
    // Marks are stored first and then sent one by one, so the stored mark may be newer than one that still waits
    // for its turn. If the stored mark were sent now, the service would end up with the older one.
    if (this.records.isUserChanging(sessionId)) return;
    const { manualUnread = false, lastReadAt } = state;
    const read = { manualUnread, lastReadAt, readWatermark: watermarkOf(state) };
    await this.send(sessionId, read, state);
  }

  private async send(
    sessionId: string,
    change: SessionUserStateChange,
    stored: Session['userState'],
  ): Promise<void> {
    const { pinned, manualUnread, lastReadAt, readWatermark } = change;
    const state = { pinned, manualUnread, lastReadAt, readWatermark };
    await this.options.change(
      (send) => send('PATCH /sessions/:sessionId/user-state', { sessionId }, state),
      'repeatable',
    );
    // If this fails, the read mark is sent once more, which does no harm.
    if (isRead(change)) await this.confirmRead(sessionId, stored).catch(() => {});
  }

  /** Stores that the read mark was sent, unless a newer one was stored during the request. */
  private async confirmRead(sessionId: string, sent: Session['userState']): Promise<void> {
    await this.records.change(sessionId, (session) => {
      const { userState } = session;
      if (!sent || !userState?.readSyncPending || !isSameRead(userState, sent)) return null;
      return { ...session, userState: { ...userState, readSyncPending: false } };
    });
  }
}

const isRead = (change: SessionUserStateChange): boolean =>
  change.lastReadAt !== undefined || change.readWatermark !== undefined;

const changedFields = ({ pinned, manualUnread, lastReadAt }: SessionUserStateChange) => [
  ...(pinned !== undefined ? (['pinnedAt'] as const) : []),
  ...(manualUnread !== undefined ? (['manualUnread'] as const) : []),
  ...(lastReadAt !== undefined ? (['lastReadAt'] as const) : []),
];

const watermarkOf = (state: SessionUserState): ReadWatermark => ({
  bodyRevision: state.lastReadBodyRevision ?? 0,
  visibleMessageCount: state.lastReadVisibleMessageCount ?? 0,
  lastVisibleMessageId: state.lastReadVisibleMessageId ?? null,
  attentionCount: state.lastReadAttentionCount ?? 0,
  lastAttentionId: state.lastReadAttentionId ?? null,
});

const isSameRead = (a: SessionUserState, b: SessionUserState): boolean =>
  (a.lastReadAt ?? null) === (b.lastReadAt ?? null) && deepEqual(watermarkOf(a), watermarkOf(b));

function applyChange(
  { id, userId, userState }: Session,
  change: SessionUserStateChange,
  now: string,
): SessionUserState {
  const { pinned, manualUnread, lastReadAt, readWatermark: read } = change;
  const before = watermarkOf({ ...userState, sessionId: id, userId });
  const next: SessionUserState = {
    ...userState,
    sessionId: id,
    userId,
    updatedAt: now,
    ...(pinned !== undefined && { pinnedAt: pinned ? now : null }),
    ...(manualUnread !== undefined && { manualUnread }),
    ...(isRead(change) && { readSyncPending: true }),
    ...(lastReadAt !== undefined && {
      lastReadAt: mergeReadWatermark(userState?.lastReadAt, lastReadAt),
    }),
  };
  if (!read) return next;
  const body = read.bodyRevision >= before.bodyRevision ? read : before;
  const attention = read.attentionCount >= before.attentionCount ? read : before;
  return {
    ...next,
    lastReadBodyRevision: body.bodyRevision,
    lastReadVisibleMessageCount: body.visibleMessageCount,
    lastReadVisibleMessageId: body.lastVisibleMessageId,
    lastReadAttentionCount: attention.attentionCount,
    lastReadAttentionId: attention.lastAttentionId,
  };
}
