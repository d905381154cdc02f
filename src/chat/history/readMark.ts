import { createStore } from 'zustand/vanilla';
import { isDenied, isRefusal } from '@/model/failure/apiErrorStatus';
import { readable } from '@/model/screen/screenModel';
import { deepEqual } from '@/model/value/deepEqual';
import type { ReadWatermark } from '@/sync/engine/waitingChanges';
import { recordPersonalSessionHistoryError } from './historyMetrics';

/** The time between two marks while a reply only grows. It does so many times a second. */
const GROWTH_PAUSE_MS = 5000;

interface Snapshot {
  /** The page returns this token when it has drawn the messages. */
  token: string;
  watermark: ReadWatermark;
}

/** Whether messages have only grown since the earlier mark, and none is new. */
const hasOnlyGrown = (earlier: ReadWatermark, now: ReadWatermark): boolean =>
  now.bodyRevision > earlier.bodyRevision &&
  deepEqual({ ...now, bodyRevision: 0 }, { ...earlier, bodyRevision: 0 });

/**
 * Reports to the service how far the person has read, and never further than the page has drawn.
 *
 *   loaded ── the page confirms its token ──▶ shown ── somebody is looking ──▶ marked
 *
 * A newer snapshot begins at "loaded" again. New messages are marked at once, a growing reply only every few seconds.
 * If marking fails, the next `attempt` tries again. If the service refuses the mark, nothing more is marked until the
 * chat is opened again.
 */
export function createReadMark(
  isLookedAt: () => boolean,
  markRead: (watermark: ReadWatermark) => Promise<void>,
) {
  const store = createStore(() => ({ pendingPresentationToken: null as string | null }));
  let latest: Snapshot | null = null;
  /** The newest snapshot that the page has confirmed, until it is marked. */
  let shown: Snapshot | null = null;
  /** The last mark that was sent, and when. */
  let sent: { snapshot: Snapshot; at: number } | null = null;
  let pause: ReturnType<typeof setTimeout> | undefined;
  let isMarking = false;
  /** Whether the service refuses the marks, as in a conversation that the person may only look at. */
  let isRefused = false;

  function setLatest(snapshot: Snapshot | null): void {
    latest = snapshot;
    store.setState({ pendingPresentationToken: snapshot?.token ?? null });
  }

  function forget(): void {
    shown = null;
    setLatest(null);
  }

  /** How long the mark still has to wait. */
  function pauseBefore({ watermark }: Snapshot): number {
    if (!sent || !hasOnlyGrown(sent.snapshot.watermark, watermark)) return 0;
    return sent.at + GROWTH_PAUSE_MS - performance.now();
  }

  async function attempt(): Promise<void> {
    const snapshot = shown;
    if (!snapshot || isMarking || !isLookedAt()) return;
    clearTimeout(pause);
    const pauseMs = pauseBefore(snapshot);
    if (pauseMs > 0) {
      pause = setTimeout(attempt, pauseMs);
      return;
    }
    isMarking = true;
    sent = { snapshot, at: performance.now() };
    try {
      await markRead(snapshot.watermark);
      if (shown === snapshot) shown = null;
      if (latest === snapshot) setLatest(null);
    } catch (error) {
      recordPersonalSessionHistoryError('relay', 'read_watermark_failed');
      isRefused = isDenied(error) && !isRefusal(error, 'AUTH_REQUIRED');
      if (isRefused) forget();
    }
    isMarking = false;
    if (shown !== snapshot) await attempt();
  }

  function acknowledge(token: string): void {
    if (token !== latest?.token) return;
    shown = latest;
    void attempt();
  }

  return {
    ...readable(store),
    attempt,

    /**
     * Call this when the person stops looking. Returns what they have seen and the service has not confirmed yet,
     * because the mark has to wait or an earlier one is still being sent.
     */
    leave(): ReadWatermark | null {
      clearTimeout(pause);
      return shown?.watermark ?? null;
    },

    loaded(snapshot: Snapshot): void {
      if (isRefused || deepEqual(snapshot, latest ?? sent?.snapshot)) return;
      setLatest(snapshot);
      // If only the session's counts are new, the page has already drawn the messages.
      if (snapshot.token === shown?.token) acknowledge(snapshot.token);
    },

    acknowledge,

    reset(): void {
      sent = null;
      isRefused = false;
      forget();
    },
  };
}
