import { createStore } from 'zustand/vanilla';
import { isDenied, isRefusal } from '@/model/failure/apiErrorStatus';
import { readable } from '@/model/screen/screenModel';
import { deepEqual } from '@/model/value/deepEqual';
import type { ReadWatermark } from '@/sync/engine/waitingChanges';
import { recordPersonalSessionHistoryError } from './historyMetrics';

interface Snapshot {
  /** The page returns this token when it has drawn the messages. */
  token: string;
  watermark: ReadWatermark;
}

/** Whether messages have only grown since the earlier mark, and the session counts nothing new. */
const hasOnlyGrown = (earlier: ReadWatermark, now: ReadWatermark): boolean =>
  now.bodyRevision > earlier.bodyRevision &&
  deepEqual({ ...now, bodyRevision: 0 }, { ...earlier, bodyRevision: 0 });

/**
 * Reports to the service how far the person has read, and never further than the page has drawn.
 *
 *   loaded ── the page confirms its token ──▶ shown ── somebody is looking ──▶ marked
 *
 * A newer snapshot begins at "loaded" again. A reply grows many times a second, but no device shows it as unread before
 * the session counts it. So a growing reply stays at "shown" until the session counts it, the agent has finished or the
 * person leaves. If marking fails, the next `attempt` tries again. If the service refuses the mark, nothing more is
 * marked until the chat is opened again.
 */
export function createReadMark(
  isLookedAt: () => boolean,
  isAgentWorking: () => boolean,
  markRead: (watermark: ReadWatermark) => Promise<void>,
) {
  const store = createStore(() => ({ pendingPresentationToken: null as string | null }));
  let latest: Snapshot | null = null;
  let sent: Snapshot | null = null;
  let shownToken: string | null = null;
  let isMarking = false;
  /** Whether the service refuses the marks, as in a conversation that the person may only look at. */
  let isRefused = false;

  function setLatest(snapshot: Snapshot | null): void {
    latest = snapshot;
    store.setState({ pendingPresentationToken: snapshot?.token ?? null });
  }

  async function attempt(): Promise<void> {
    const snapshot = latest;
    if (!snapshot || snapshot.token !== shownToken || isMarking || !isLookedAt()) return;
    if (isAgentWorking() && sent && hasOnlyGrown(sent.watermark, snapshot.watermark)) return;
    isMarking = true;
    sent = snapshot;
    try {
      await markRead(snapshot.watermark);
      if (latest === snapshot) setLatest(null);
    } catch (error) {
      // Earlier messages are still unread then, so the next mark doesn't wait for the end of a growing reply.
      sent = null;
      recordPersonalSessionHistoryError('relay', 'read_watermark_failed');
      isRefused = isDenied(error) && !isRefusal(error, 'AUTH_REQUIRED');
      if (isRefused) setLatest(null);
    }
    isMarking = false;
    if (latest !== snapshot) await attempt();
  }

  return {
    ...readable(store),
    attempt,

    /** What the page has drawn and the service has not confirmed yet. Mark it when the person leaves. */
    unmarked: (): ReadWatermark | null =>
      latest && latest.token === shownToken ? latest.watermark : null,

    loaded(snapshot: Snapshot): void {
      if (isRefused || deepEqual(snapshot, latest ?? sent)) return;
      setLatest(snapshot);
      // If only the session's counts are new, the token is the same as before, and the page doesn't confirm it again.
      void attempt();
    },

    acknowledge(token: string): void {
      if (token !== latest?.token) return;
      shownToken = token;
      void attempt();
    },

    reset(): void {
      sent = null;
      shownToken = null;
      isRefused = false;
      setLatest(null);
    },
  };
}
