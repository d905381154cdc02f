import type { RelayConnectionState } from '@/sync/relay/connection/relayClient';

export function shouldDisableChatVoiceInput(chat: {
  sessionId: string | null | undefined;
  readOnlySession: boolean;
  machineOffline: boolean;
  relayState: RelayConnectionState;
}): boolean {
  const { sessionId, readOnlySession, machineOffline, relayState } = chat;
  return !sessionId || readOnlySession || machineOffline || relayState !== 'connected';
}

export function shouldShowChatStopButton(chat: {
  isTyping: boolean;
  canSend: boolean;
  canStop?: boolean;
}): boolean {
  return chat.isTyping && !chat.canSend && chat.canStop !== false;
}
