import { machineAgentsFields } from '@/model/read/readMachine';
import { askMachine } from '@/sync/account/askMachine';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

/** A machine starts each of its agents to see what that can do. */
export const AGENT_DETECTION_WAITS = { connectTimeoutMs: 15_000, responseTimeoutMs: 120_000 };

/**
 * Has a machine look again which agents are installed on it. What it finds is stored and shown, and
 * holds over a machine list that was asked for earlier. A failure changes nothing.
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
