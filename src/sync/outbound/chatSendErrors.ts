import { isDenied, isRefusal } from '@/model/failure/apiErrorStatus';
import { errorMessage } from '@/model/failure/errorMessage';
import { isProgramError } from '@/model/failure/programError';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { CODEX_DESKTOP_SEND_UNAVAILABLE } from '@/model/session/sessionSync';
import { SessionUnavailableError } from '@/sync/account/localSessionDraft';
import type { RelayConnectionState } from '@/sync/relay/connection/relayClient';

/** The machine has refused a message. The error's text is the reason. */
export class ChatSendRejectedError extends Error {
  override readonly name = 'ChatSendRejectedError';
}

export interface ChatSendFailure {
  type: 'network' | 'cli_unreachable' | 'agent_error';
  message: string;
}

export function ensureChatSendAccepted(
  response: RelayResponseFrame | undefined,
): asserts response is RelayResponseFrame {
  if (!response?.ok) throw new ChatSendRejectedError(response?.error || 'Chat send failed');
}

/**
 * Whether a message that has not left this device can't be sent, so that its text returns to the composer. After any
 * other error, such as a broken connection or an expired sign-in, the message is sent again. A mistake in the program
 * would only happen again.
 */
export const shouldRestoreComposerAfterSendError = (error: unknown): boolean =>
  error instanceof ChatSendRejectedError ||
  error instanceof SessionUnavailableError ||
  (isDenied(error) && !isRefusal(error, 'AUTH_REQUIRED')) ||
  isProgramError(error);

// The app doesn't call the functions below. Its text for a refused message comes from `describeFailure`, and
// `isEphemeralFailure` in `chat-page/chatMsgToWeb.ts` recognises a message that can be sent again later.

export const isEphemeralDesktopSendFailure = (error: unknown): boolean =>
  error instanceof ChatSendRejectedError && error.message === CODEX_DESKTOP_SEND_UNAVAILABLE;

export function classifyChatSendError(
  relayState: RelayConnectionState,
  error: unknown,
): ChatSendFailure {
  const message = errorMessage(error);
  if (relayState !== 'connected' || /network|disconnect|websocket/i.test(message)) {
    return { type: 'network', message };
  }
  const isUnreachable = /timeout|not connected|unreachable|daemon/i.test(message);
  return { type: isUnreachable ? 'cli_unreachable' : 'agent_error', message };
}
