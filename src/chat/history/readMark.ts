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

/**
 * Reports to the service how far the person has read, and never further than the page has drawn.
 *
 *   loaded ── the page confirms its token ──▶ shown ── somebody is looking ──▶ marked
 *
 * A newer snapshot begins at "loaded" again. If marking fails, the next `attempt` tries again. If the
 * service refuses the mark, nothing more is marked until the chat is opened again.
 */
export function createReadMark(
  isLookedAt: () => boolean,
  markRead: (watermark: ReadWatermark) => Promise<void>,
) {
  const store = createStore(() => ({ pendingPresentationToken: null as string | null }));
  let latest: Snapshot | null = null;
  let marked: Snapshot | null = null;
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
    isMarking = true;
    try {
      await markRead(snapshot.watermark);
      // `latest` is null if `reset` was called meanwhile.
      if (latest) marked = snapshot;
      if (latest === snapshot) setLatest(null);
    } catch (error) {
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

    /** What the page has drawn and the service has not confirmed yet, because an earlier mark is still being sent. */
    unmarked: (): ReadWatermark | null =>
      latest && latest.token === shownToken ? latest.watermark : null,

    loaded(snapshot: Snapshot): void {
      if (!isRefused && !deepEqual(snapshot, latest ?? marked)) setLatest(snapshot);
    },

    acknowledge(token: string): void {
      if (token !== latest?.token) return;
      shownToken = token;
      void attempt();
    },

    reset(): void {
      marked = null;
      shownToken = null;
      isRefused = false;
      setLatest(null);
    },
  };
}
