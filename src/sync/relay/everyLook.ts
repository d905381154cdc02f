import { getRelayManager } from '@/sync/relay/relayRegistry';

/** With the time that a look takes, nothing stays unnoticed for more than a minute. */
const LOOK_MS = 45_000;

/**
 * The relay's events have no numbers and get no receipts, so one that is lost while the socket
 * lives leaves no trace. Whoever relies on them asks the service now and then, until the returned
 * function is called. Without a socket, in the background for one, a recovery is to come anyway.
 */
export function everyLook(look: () => void, everyMs = LOOK_MS): () => void {
  const timer = setInterval(() => {
    if (getRelayManager()?.getUserConnectionState() === 'connected') look();
  }, everyMs);
  return () => clearInterval(timer);
}
