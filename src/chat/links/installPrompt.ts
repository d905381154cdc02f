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
  isDictating: boolean;
  /** Whether the composer has any contents. */
  hasDraft: boolean;
  conversation: Pick<ChatStore, 'sessionId' | 'messages' | 'loading' | 'sessionLoadFailed'>;
}

interface InstallPromptPorts {
  /** Puts a text into the composer. The app doesn't send the text, because anybody can make such a link. */
  write(text: string): void;
  dropParameter(): void;
}

/**
 * Handles a link that proposes to install an agent in a new conversation. The returned function is
 * called whenever the conditions change, and acts once for each session and agent.
 */
export function createInstallPrompt({ write, dropParameter }: InstallPromptPorts) {
  const handled = new Set<string>();

  return (conditions: InstallPromptConditions): void => {
    const { installAgent, session, conversation, readOnly, isDictating, hasDraft } = conditions;
    if (!session || readOnly || isDictating) return;
    if (!installAgent || !isInstallableBuiltinAgentType(installAgent)) return;
    const key = `${session.id}:${installAgent}`;
    // Until its history has loaded, an old conversation looks like a new one.
    const isLoaded =
      conversation.sessionId === session.id &&
      !conversation.loading &&
      !conversation.sessionLoadFailed;
    if (handled.has(key) || !isLoaded) return;

    handled.add(key);
    // `lastUserMessageAt` is set even if the messages have not reached this device yet.
    const isUsed =
      session.lastUserMessageAt || conversation.messages.some(({ role }) => role === 'user');
    if (!isUsed && !hasDraft) write(buildAgentInstallPrompt(installAgent));
    dropParameter();
  };
}
