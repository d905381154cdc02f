import {
  buildAgentInstallPrompt,
  isInstallableBuiltinAgentType,
} from '@/machines/agents/agentInstallPrompt';
import type { Session } from '@/model/session/session';
import type { ChatStore } from '@/model/stores/chatStore';

export interface InstallPromptConditions {
  /** The route's parameter; none for an embedded chat. */
  installAgent: string | undefined;
  session: Pick<Session, 'id' | 'lastUserMessageAt'> | undefined;
  readOnly: boolean;
  isConnected: boolean;
  /** A send, an upload or a dictation is under way. */
  isBusy: boolean;
  conversation: Pick<
    ChatStore,
    'sessionId' | 'messages' | 'loading' | 'sessionLoadFailed' | 'isTyping'
  >;
}

export interface InstallPromptPorts {
  send(options: { textOverride: string; bypassVoicePhaseGuard: true }): unknown;
  dropParameter(): void;
}

/**
 * A link may ask a new conversation to install an agent. The result is told the conditions whenever
 * they change, and acts once for each session and agent.
 */
export function createInstallPrompt({ send, dropParameter }: InstallPromptPorts) {
  const handled = new Set<string>();

  return ({ installAgent, session, conversation, ...chat }: InstallPromptConditions): void => {
    if (!session || chat.readOnly) return;
    if (!installAgent || !isInstallableBuiltinAgentType(installAgent)) return;
    const key = `${session.id}:${installAgent}`;
    // Before its history is there, an old conversation looks like a new one.
    const isLoaded =
      conversation.sessionId === session.id &&
      !conversation.loading &&
      !conversation.sessionLoadFailed;
    if (handled.has(key) || !isLoaded || !chat.isConnected) return;
    if (chat.isBusy || conversation.isTyping) return;

    handled.add(key);
    // The session's record also knows of messages that have not reached this device yet.
    const isUsed =
      session.lastUserMessageAt || conversation.messages.some(({ role }) => role === 'user');
    if (!isUsed) {
      send({ textOverride: buildAgentInstallPrompt(installAgent), bypassVoicePhaseGuard: true });
    }
    dropParameter();
  };
}
