import type { PlainMessageKey } from '@/i18n/keys';
import type { RelayConnectivityFeedback } from '@/sync/relay/status/connectivity';

/** What a chat waits for: the way to its machine, or the machine. A short break is none. */
export type ChatObstacle = 'machine_offline' | Exclude<RelayConnectivityFeedback, 'hidden'>;

/** While the way there is closed, what is known of the machine may be old. */
export const findObstacle = (
  machineOffline: boolean,
  feedback: RelayConnectivityFeedback,
): ChatObstacle | null => {
  if (feedback !== 'hidden') return feedback;
  return machineOffline ? 'machine_offline' : null;
};

/** The texts are true of any device, and of any computer. */
const TEXTS: Record<ChatObstacle, PlainMessageKey> = {
  machine_offline: 'machine_offline_error',
  machine_unavailable: 'machine_offline_error',
  network_offline: 'relay_network_offline_draft',
  version_unsupported: 'relay_version_unsupported',
  auth_required: 'relay_auth_required',
  permission_revoked: 'relay_permission_revoked',
  connecting: 'relay_connecting_short',
  reconnecting: 'relay_not_connected_short',
  disconnected: 'relay_not_connected_short',
};

export const obstacleText = (obstacle: ChatObstacle): PlainMessageKey => TEXTS[obstacle];

/** Why something has failed: what the chat waits for explains it best. */
export const reasonText = (
  obstacle: ChatObstacle | null,
  otherwise: PlainMessageKey,
): PlainMessageKey => (obstacle ? TEXTS[obstacle] : otherwise);
