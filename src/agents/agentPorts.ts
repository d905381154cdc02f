import { endingAgentSchedules } from '@/chat/ending/endingSchedules';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { askMachine } from '@/sync/account/askMachine';
import { agentAccountClient } from '@/sync/account/clients/agentAccountClient';
import { VALIDATION_WAITS } from './validationWaits';

/** The clients and stores that the models of the agent screens use, for one account. */
export interface AgentPorts {
  accountId: string;
  /** Whether `accountId` is still signed in. */
  isSignedIn(): boolean;
  client: Omit<typeof agentAccountClient, 'createRoomSession' | 'configureAgentDraft'>;
  local: Pick<
    typeof db,
    'getAgent' | 'getAgents' | 'upsertAgent' | 'replaceAgents' | 'removeAgent' | 'deleteSession'
  >;
  /** Lets the draft's machine test the configuration. Rejects with the machine's or relay's error. */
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
  client: { ...agentAccountClient, deleteAgent: endingAgentSchedules(agentAccountClient) },
  local: db,
  validate,
});

/** The id of the signed-in account. Empty while nobody is signed in. */
export const useAccountId = (): string => useAuthStore((state) => state.user?.id ?? '');
