import { getRelayManager } from '@/sync/relay/relayRegistry';

/** Short enough that every change is noticed within a minute, including the time for the requests. */
const POLL_MS = 45_000;

/**
 * Calls `poll` at regular times, until the returned function is called. `poll` should ask the service what has
 * changed. This is needed because the relay's events are not numbered, so nobody notices a lost event. While
 * the relay is disconnected, `poll` is not called: everything is fetched when the relay is connected again.
 */
export function startPolling(poll: () => void, everyMs = POLL_MS): () => void {
  const timer = setInterval(() => {
    if (getRelayManager()?.getUserConnectionState() === 'connected') poll();
  }, everyMs);
  return () => clearInterval(timer);
}
