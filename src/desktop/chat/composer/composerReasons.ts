import type { PlainMessageKey } from '@/i18n/keys';
import type { RelayConnectionState } from '@/sync/relay/connection/relayClient';
import type { RelayConnectivityFeedback } from '@/sync/relay/status/connectivity';

interface VoiceObstacles {
  isEditingQueued: boolean;
  machineOffline: boolean;
  relayState: RelayConnectionState;
  feedback: RelayConnectivityFeedback;
}

/** Returns why dictation is not possible now, or undefined if it is possible. */
export function voiceDisabledReason(chat: VoiceObstacles): PlainMessageKey | undefined {
  if (chat.isEditingQueued) return 'msg_editing_queued';
  if (chat.machineOffline) return 'machine_offline_error';
  if (chat.relayState === 'connected') return undefined;
  switch (chat.feedback) {
    case 'network_offline':
      return 'relay_network_offline_draft';
    case 'version_unsupported':
      return 'relay_version_unsupported';
    case 'auth_required':
      return 'relay_auth_required';
    default:
      return 'relay_disconnected_retry';
  }
}

/**
 * Whether a button that reconnects replaces the send button: the connection is lost, and there is nothing
 * to send.
 */
export const isReconnectButton = (canSend: boolean, feedback: RelayConnectivityFeedback): boolean =>
  !canSend && (feedback === 'reconnecting' || feedback === 'disconnected');

export function sendLabel(composer: {
  canSend: boolean;
  hasFailedUpload: boolean;
}): PlainMessageKey {
  if (composer.canSend) return 'send';
  return composer.hasFailedUpload ? 'composer_upload_failed' : 'desktop_composer_enter_message';
}
