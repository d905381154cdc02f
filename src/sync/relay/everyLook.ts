import { getRelayManager } from '@/sync/relay/relayRegistry';

/** With the time that a look takes, nothing stays unnoticed for more than a minute. */
const LOOK_MS = 45_000;

/**
 * Calls `look` at regular times, until the returned function is called. `look` asks the service what has
 * changed. This is needed because the relay's events have no numbers: when one is lost, nobody notices.
 * Without a connection there are no looks, since a recovery follows when the connection is back.
 */
export function everyLook(look: () => void, everyMs = LOOK_MS): () => void {
  const timer = setInterval(() => {
    if (getRelayManager()?.getUserConnectionState() === 'connected') look();
  }, everyMs);
  return () => clearInterval(timer);
}
