import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { askMachine } from '@/sync/account/askMachine';
import { agentAccountClient } from '@/sync/account/clients/agentAccountClient';
import { VALIDATION_WAITS } from './validationWaits';

/** What the models of the agent screens reach outside themselves, for one account. */
export interface AgentPorts {
  accountId: string;
  /** Whether that account is still the one signed in. */
  isSignedIn(): boolean;
  client: Omit<typeof agentAccountClient, 'createRoomSession' | 'configureAgentDraft'>;
  local: Pick<
    typeof db,
    'getAgent' | 'getAgents' | 'upsertAgent' | 'replaceAgents' | 'removeAgent' | 'deleteSession'
  >;
  /** Has the draft's machine try it out. Fails with the machine's code, or the relay's failure. */
  validate(draft: AgentWorkspaceDraft): Promise<unknown>;
}

async function validate(draft: AgentWorkspaceDraft): Promise<void> {
  if (!draft.machineId) throw new Error('agent_validation_invalid_configuration');
  const options = { ...VALIDATION_WAITS, refusalText: 'agent_validation_failed' };
  await askMachine(draft.machineId, 'agent.workspace.validate', { ...draft }, options);
}

export const accountAgentPorts = (accountId: string): AgentPorts => ({
  accountId,
  isSignedIn: () => useAuthStore.getState().user?.id === accountId,
  client: agentAccountClient,
  local: db,
  validate,
});

/** The empty text while nobody is signed in. */
export const useAccountId = (): string => useAuthStore((state) => state.user?.id ?? '');
