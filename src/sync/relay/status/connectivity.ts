import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';
import type { NetworkReport } from '@/platform/network';

/** For this long, the app does not show that the relay is connecting or recovering. */
export const CONNECTING_FEEDBACK_DELAY_MS = 5000;
/** After this time, a relay that is still connecting or recovering is shown as disconnected. */
export const DISCONNECTED_DELAY_MS = 10_000;

export type RelayConnectivityFeedback =
  | 'hidden'
  | 'network_offline'
  | 'machine_unavailable'
  | 'auth_required'
  | 'version_unsupported'
  | 'permission_revoked'
  | 'disconnected'
  | 'connecting'
  | 'reconnecting';

export type AppConnectivityStatus = 'connected' | 'disconnected';
export type NetworkStatus = 'unknown' | 'online' | 'offline';
/** "unknown" while nobody is signed in. */
export type RelayStatus = 'connected' | 'connecting' | 'disconnected' | 'unknown';

/** What to show about the relay. `since` is the time at which it began to connect or recover. */
export function resolveRelayConnectivityFeedback(
  snapshot: RelayConnectivitySnapshot | null,
  now: number,
  since: number,
): RelayConnectivityFeedback {
  if (!snapshot || snapshot.phase === 'connected') return 'hidden';
  const { phase, reason } = snapshot;
  if (phase === 'offline' || reason === 'network_offline') return 'network_offline';
  if (reason === 'machine_unavailable') return reason;
  if (phase === 'blocked') {
    const hasOwnFeedback =
      reason === 'auth_required' ||
      reason === 'version_unsupported' ||
      reason === 'permission_revoked';
    return hasOwnFeedback ? reason : 'disconnected';
  }
  const elapsed = now - since;
  if (elapsed < CONNECTING_FEEDBACK_DELAY_MS) return 'hidden';
  if (elapsed >= DISCONNECTED_DELAY_MS) return 'disconnected';
  return phase === 'connecting' ? 'connecting' : 'reconnecting';
}

/** `delayElapsed`: whether the relay has been disconnected for longer than a reconnect usually takes. */
export function resolveAppConnectivityStatus(
  network: NetworkStatus,
  relay: RelayStatus,
  delayElapsed: boolean,
): AppConnectivityStatus {
  if (network === 'offline') return 'disconnected';
  return relay === 'connected' || !delayElapsed ? 'connected' : 'disconnected';
}

export function relayStatus(snapshot: RelayConnectivitySnapshot | null): RelayStatus {
  if (!snapshot) return 'unknown';
  const { phase } = snapshot;
  return phase === 'connected' || phase === 'connecting' ? phase : 'disconnected';
}

/**
 * When the current connection began, or null if the relay is not connected. Use a change of this number as the
 * signal to fetch what may have been missed: it changes even after an outage that was too short to be shown.
 */
export const connectionTime = (snapshot: RelayConnectivitySnapshot | null): number | null =>
  snapshot?.phase === 'connected' ? (snapshot.lastConnectedAt ?? 0) : null;

export function nativeNetworkStatus({ isConnected }: NetworkReport): NetworkStatus {
  if (isConnected === null) return 'unknown';
  return isConnected ? 'online' : 'offline';
}
