import type { ExternalAgentSession } from '@/model/machine/machine';
import { MachineRefusal } from '@/model/machine/machineAnswer';
import type { Session } from '@/model/session/session';
import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';
import { useSessionsStore } from '@/model/stores/sessionsStore';

export interface ImportCalls {
  /** Makes a draft. */
  createSession(input: SessionLaunchPayload): Promise<Session>;
  keepSession(session: Session): Promise<void>;
  /** Takes a draft back, here and at the service, and never touches the agent's own session. */
  discardSession(sessionId: string): Promise<unknown>;
  /** Brings the lists of conversations up to what the service has. */
  catchUp(): Promise<unknown>;
  isCurrent(): boolean;
}

export interface FailedImport {
  failure: unknown;
  /** Why the draft could not be taken back either. */
  leftover?: unknown;
}

interface AgentOfMachine {
  machineId: string;
  agentType: string;
}

/** The conversation that goes on with an agent's own session, if the lists show one. */
export const findImportedSession = (
  { machineId, agentType }: AgentOfMachine,
  { agentSessionId }: ExternalAgentSession,
): Session | undefined =>
  useSessionsStore
    .getState()
    .sessions.find(
      (session) =>
        session.machineId === machineId &&
        session.agentType === agentType &&
        session.agentSessionId === agentSessionId,
    );

/** Makes a session of one that an agent has had by itself, under the id of a draft. Never fails. */
export async function importExternalSession(
  agent: AgentOfMachine,
  external: ExternalAgentSession,
  askMachine: (params: Record<string, unknown>) => Promise<unknown>,
  calls: ImportCalls,
): Promise<{ sessionId: string } | FailedImport> {
  const { agentSessionId, cwd, title } = external;
  let draft: Session | undefined;
  try {
    draft = await calls.createSession({ ...agent, workDir: cwd, sessionMode: 'standard' });
    await askMachine({ agentType: agent.agentType, ...external, sessionId: draft.id }).catch(
      async (failure) => {
        if (failure instanceof MachineRefusal) throw failure;
        // Only the answer may have been lost. The service then has the conversation.
        await calls.catchUp().catch(() => {});
        if (findImportedSession(agent, external)?.id !== draft?.id) throw failure;
      },
    );
    await calls.keepSession({
      ...draft,
      agentSessionId,
      title: title || draft.title,
      // The service has it now. It would hear neither a new name of a draft nor its deletion.
      localCreationState: 'created',
    });
    return { sessionId: draft.id };
  } catch (failure) {
    if (!draft || !calls.isCurrent()) return { failure };
    return calls.discardSession(draft.id).then(
      () => ({ failure }),
      (leftover) => ({ failure, leftover }),
    );
  }
}
