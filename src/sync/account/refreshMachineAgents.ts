import { machineAgentsFields } from '@/model/read/readMachine';
import { askMachine } from '@/sync/account/askMachine';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

/** The machine starts each of its agents to find out what the agent can do, and that takes long. */
export const AGENT_DETECTION_WAITS = { connectTimeoutMs: 15_000, responseTimeoutMs: 120_000 };

/**
 * Asks a machine to check again which agents are installed on it, and stores and shows the result. A list
 * of machines that was requested earlier does not overwrite the result. A failure changes nothing.
 */
export async function refreshMachineAgents(
  machineId: string,
  failureMessage: string,
): Promise<void> {
  const found = await askMachine(
    machineId,
    'agents.refresh',
    {},
    { ...AGENT_DETECTION_WAITS, refusalText: failureMessage },
  );
  const agentList = machineAgentsFields.agentList(found.agentList);
  const agents = machineAgentsFields.agents(found.agents);
  if (!agentList || !agents) throw new Error(failureMessage);
  getSyncEngine()?.takeMachineAgents({ machineId, agentList, agents });
}
