export type RelayCloseReason =
  | 'auth_required'
  | 'permission_revoked'
  | 'version_unsupported'
  | 'machine_unavailable'
  | 'server_unavailable'
  | 'transient_transport'
  | 'unknown';

export interface RelayCloseClassification {
  reason: RelayCloseReason;
  /** Whether reconnecting can help. */
  retryable: boolean;
}

/** The close codes that the service uses. If the code is listed here, the reason text is ignored. */
const BY_CODE = new Map<number, RelayCloseClassification>([
  [4001, { reason: 'auth_required', retryable: false }],
  [4009, { reason: 'auth_required', retryable: false }],
  [4003, { reason: 'permission_revoked', retryable: false }],
  [4403, { reason: 'permission_revoked', retryable: false }],
  [4411, { reason: 'permission_revoked', retryable: false }],
  [4406, { reason: 'version_unsupported', retryable: false }],
  [4004, { reason: 'machine_unavailable', retryable: true }],
  [4008, { reason: 'server_unavailable', retryable: true }],
  [1012, { reason: 'server_unavailable', retryable: true }],
  [1013, { reason: 'server_unavailable', retryable: true }],
  [0, { reason: 'transient_transport', retryable: true }],
  [1006, { reason: 'transient_transport', retryable: true }],
  [1011, { reason: 'transient_transport', retryable: true }],
]);

/** Matches the reason text of a close if the service does not support this version of the app. */
const VERSION_REASON = /upgrade|required|protocol|epoch|capabilit/i;

/** Why the relay socket was closed. `code` is 0 if the close had no code. */
export function classifyRelayClose(code: number, reason = ''): RelayCloseClassification {
  const known = BY_CODE.get(code);
  if (known) return { ...known };
  if (VERSION_REASON.test(reason)) return { reason: 'version_unsupported', retryable: false };
  return { reason: 'unknown', retryable: true };
}
