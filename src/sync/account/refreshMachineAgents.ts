import { whileDetectingAgents } from '@/model/machine/agentDetections';
import { machineAgentsFields } from '@/model/read/readMachine';
import { askMachine } from '@/sync/account/askMachine';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

/** These requests take long, because the machine starts each of its agents to find out what it can do. */
export const AGENT_DETECTION_WAITS = { connectTimeoutMs: 15_000, responseTimeoutMs: 120_000 };

/**
 * Asks a machine to check again which agents are installed on it, and stores and shows the result. If the
 * request fails, nothing changes.
 */
export async function refreshMachineAgents(
  machineId: string,
  failureMessage: string,
): Promise<void> {
  const waits = { ...AGENT_DETECTION_WAITS, refusalText: failureMessage };
  const found = await whileDetectingAgents(
    machineId,
    askMachine(machineId, 'agents.refresh', {}, waits),
  );
  const agentList = machineAgentsFields.agentList(found.agentList);
  const agents = machineAgentsFields.agents(found.agents);
  if (!agentList || !agents) throw new Error(failureMessage);
  getSyncEngine()?.onMachineAgents({ machineId, agentList, agents });
}
