import type { MachineAgentModel, ReasoningEffortOption } from '@/model/machine/machine';
import { payloadOf } from '@/model/machine/machineAnswer';
import * as read from '@/model/read/fields';
import { readModels } from '@/model/read/readMachine';
import type { accountRuntime } from '@/sync/account/accountRuntime';

export interface AgentSessionOptions {
  models: MachineAgentModel[];
  modes: ReasoningEffortOption[];
}

const WAITS = { connectTimeoutMs: 8000, responseTimeoutMs: 15_000 };

const readOptions = read.record<AgentSessionOptions>({
  models: read.needed(readModels),
  modes: read.needed(
    read.listOf(read.record<ReasoningEffortOption>({ id: read.id, name: read.text })),
  ),
});

/**
 * Asks which models and modes the agent offers in this session. Without an answer the result is undefined, and
 * the chat offers the models in the machine's record.
 */
export const askAgentSessionOptions = (
  runtime: Pick<typeof accountRuntime, 'requestMachine'>,
  machineId: string,
  params: { agentType: string; sessionId: string },
): Promise<AgentSessionOptions | undefined> =>
  runtime
    .requestMachine(machineId, 'agent.session-options.get', params, WAITS)
    .then((answer) => readOptions(payloadOf(answer)))
    .catch(() => undefined);
