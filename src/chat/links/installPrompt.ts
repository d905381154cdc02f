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
  /** Something stands in the composer. */
  hasDraft: boolean;
  conversation: Pick<ChatStore, 'sessionId' | 'messages' | 'loading' | 'sessionLoadFailed'>;
}

interface InstallPromptPorts {
  /** Puts a text into the composer. Anybody can make a link, so only the person sends. */
  write(text: string): void;
  dropParameter(): void;
}

/**
 * A link may propose to a new conversation to install an agent. The result is told the conditions
 * whenever they change, and acts once for each session and agent.
 */
export function createInstallPrompt({ write, dropParameter }: InstallPromptPorts) {
  const handled = new Set<string>();

  return (conditions: InstallPromptConditions): void => {
    const { installAgent, session, conversation, readOnly, isDictating, hasDraft } = conditions;
    if (!session || readOnly || isDictating) return;
    if (!installAgent || !isInstallableBuiltinAgentType(installAgent)) return;
    const key = `${session.id}:${installAgent}`;
    // Before its history is there, an old conversation looks like a new one.
    const isLoaded =
      conversation.sessionId === session.id &&
      !conversation.loading &&
      !conversation.sessionLoadFailed;
    if (handled.has(key) || !isLoaded) return;

    handled.add(key);
    // The session's record also knows of messages that have not reached this device yet.
    const isUsed =
      session.lastUserMessageAt || conversation.messages.some(({ role }) => role === 'user');
    if (!isUsed && !hasDraft) write(buildAgentInstallPrompt(installAgent));
    dropParameter();
  };
}
