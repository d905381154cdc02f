import { errorMessage } from '@/model/failure/errorMessage';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { CODEX_DESKTOP_SEND_UNAVAILABLE } from '@/model/session/sessionSync';
import type { RelayConnectionState } from '@/sync/relay/connection/relayClient';

/** The machine has refused a message. The error's text is the reason. */
export class ChatSendRejectedError extends Error {
  override readonly name = 'ChatSendRejectedError';
}

export interface ChatSendFailure {
  type: 'network' | 'cli_unreachable' | 'agent_error';
  message: string;
}

/** Texts of errors after which it is not known whether the machine has received the message. */
const OUTCOME_UNKNOWN =
  /timed?\s*out|network|websocket|socket((?!socket).)*(closed|lost|hang up)|client disconnected|econnreset|etimedout|epipe|connection (closed|lost|reset)/is;

export function ensureChatSendAccepted(
  response: RelayResponseFrame | undefined,
): asserts response is RelayResponseFrame {
  if (!response?.ok) throw new ChatSendRejectedError(response?.error || 'Chat send failed');
}

/** Whether the machine certainly has not received the message, so that its text can return to the composer. */
export const shouldRestoreComposerAfterSendError = (error: unknown): boolean =>
  error instanceof ChatSendRejectedError || !OUTCOME_UNKNOWN.test(errorMessage(error));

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
