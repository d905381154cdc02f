import type { RelayCloseReason } from '@/model/relay/relayClose';

export type RelayConnectivityPhase =
  'connecting' | 'connected' | 'recovering' | 'blocked' | 'offline';

export type RelayConnectivityReason = RelayCloseReason | 'initial_connect' | 'network_offline';

/** The state of the relay connection, for the screens. */
export interface RelayConnectivitySnapshot {
  phase: RelayConnectivityPhase;
  reason: RelayConnectivityReason;
  /**
   * The code with which the connection was last closed, or 0 if there was none. Null once a new attempt has
   * started.
   */
  closeCode: number | null;
  closeReason: string | null;
  retryable: boolean;
  retryAttempt: number;
  /** Epoch milliseconds, like the two times below. */
  nextRetryAt: number | null;
  /** When the connection was lost. Does not change while retries fail. */
  disconnectedAt: number | null;
  lastConnectedAt: number | null;
  connectionId: string | null;
}

export const DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT: Readonly<RelayConnectivitySnapshot> =
  Object.freeze({
    phase: 'recovering',
    reason: 'unknown',
    closeCode: null,
    closeReason: null,
    retryable: true,
    retryAttempt: 0,
    nextRetryAt: null,
    disconnectedAt: null,
    lastConnectedAt: null,
    connectionId: null,
  });

export type RelayConnectivityEventName =
  | 'relay_connect_started'
  | 'relay_connected'
  | 'relay_recovery_succeeded'
  | 'relay_disconnected'
  | 'relay_retry_scheduled'
  | 'relay_recovery_failed'
  | 'relay_manual_retry'
  | 'relay_watchdog_rebuild';

export interface RelayConnectivityEvent {
  name: RelayConnectivityEventName;
  snapshot: RelayConnectivitySnapshot;
  /** Epoch milliseconds. */
  at: number;
  /** How long the successful attempt took. Only on "relay_connected" and "relay_recovery_succeeded". */
  durationMs?: number;
}
