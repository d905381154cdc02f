import { expect, test } from 'vitest';
import {
  DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT,
  type RelayConnectivityPhase,
  type RelayConnectivityReason,
} from '@/model/relay/relayConnectivity';
import {
  type NetworkStatus,
  type RelayStatus,
  resolveAppConnectivityStatus,
  resolveRelayConnectivityFeedback,
} from '@/sync/relay/status/connectivity';

test.each<[RelayConnectivityPhase, RelayConnectivityReason, number, string]>([
  ['connected', 'initial_connect', 60_000, 'hidden'],
  ['connecting', 'initial_connect', 4999, 'hidden'],
  ['connecting', 'transient_transport', 5000, 'connecting'],
  ['recovering', 'transient_transport', 9999, 'reconnecting'],
  ['recovering', 'transient_transport', 10_000, 'disconnected'],
  ['offline', 'network_offline', 0, 'network_offline'],
  ['recovering', 'machine_unavailable', 0, 'machine_unavailable'],
  ['blocked', 'auth_required', 0, 'auth_required'],
  ['blocked', 'version_unsupported', 0, 'version_unsupported'],
  ['blocked', 'permission_revoked', 0, 'permission_revoked'],
  ['blocked', 'unknown', 0, 'disconnected'],
])('%s for the reason %s shows after %i ms as %s', (phase, reason, elapsed, feedback) => {
  const snapshot = { ...DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT, phase, reason };
  expect(resolveRelayConnectivityFeedback(snapshot, 1000 + elapsed, 1000)).toBe(feedback);
});

test.each<[NetworkStatus, RelayStatus, boolean, string]>([
  ['offline', 'connected', false, 'disconnected'],
  ['unknown', 'unknown', false, 'connected'],
  ['online', 'disconnected', false, 'connected'],
  ['unknown', 'connecting', true, 'disconnected'],
  ['online', 'connected', true, 'connected'],
])('network %s and relay %s, delay over: %s, make the app %s', (network, relay, delay, status) => {
  expect(resolveAppConnectivityStatus(network, relay, delay)).toBe(status);
});
