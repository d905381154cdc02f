import { machineAgentsFields } from '@/model/read/readMachine';
import { askMachine } from '@/sync/account/askMachine';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

/**
 * Has a machine look again which agents are installed on it. What it finds is stored and shown, and
 * holds over a machine list that was asked for earlier. A failure changes nothing.
 */
export async function refreshMachineAgents(
  machineId: string,
  failureMessage: string,
): Promise<void> {
  const options = { connectTimeoutMs: 15_000, responseTimeoutMs: 120_000 };
  const found = await askMachine(
    machineId,
    'agents.refresh',
    {},
    { ...options, refusalText: failureMessage },
  );
  const agentList = machineAgentsFields.agentList(found.agentList);
  const agents = machineAgentsFields.agents(found.agents);
  if (!agentList || !agents) throw new Error(failureMessage);
  getSyncEngine()?.takeMachineAgents({ machineId, agentList, agents });
}
