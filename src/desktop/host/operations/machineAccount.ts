import type { Operations } from '@/desktop/host/operations/operation';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { machineAccountClient as client } from '@/sync/account/clients/machineAccountClient';
import { engineRuntime } from '@/sync/account/engineRuntime';
import { reloadMachines } from '@/sync/account/reloadMachines';
import { renameMachine } from '@/sync/account/renameMachine';

interface OfMachine {
  machineId: string;
}

/**
 * Loads the machines again, because the service sends no event for a grant. A failure is ignored, because
 * the change itself was successful.
 */
const refreshMachines = () => reloadMachines().catch(() => {});

/** The account's machines, and who else may use them. */
export const machineAccountOperations: Operations = {
  'machine.list': async () => ({ machines: await reloadMachines() }),

  /** The service returns only the machine's id. The caller finds the other fields in the list of machines. */
  async 'machine.pair.claim'({ pairToken }: { pairToken: string }) {
    const { machineId: id } = await client.claimPair(pairToken);
    return { machine: { id, name: '', os: '', agentList: [] } };
  },

  'machine.update': ({ machineId, name }: OfMachine & { name: string }) =>
    renameMachine(machineId, name),

  async 'machine.remove'({ machineId }: OfMachine) {
    await client.removeMachine(machineId);
    useMachinesStore.getState().removeMachine(machineId);
    void refreshMachines();
  },

  'machine.grants.list': async ({ machineId }: OfMachine) => ({
    grants: await client.listGrants(machineId),
  }),

  async 'machine.grant.create'({ machineId, expiresAt }: OfMachine & { expiresAt?: string }) {
    const invite = await client.createGrant(machineId, expiresAt);
    void refreshMachines();
    return invite;
  },

  async 'machine.grant.revoke'({ machineId, grantId }: OfMachine & { grantId: string }) {
    await client.revokeGrant(machineId, grantId);
    void refreshMachines();
  },

  'machine.agentCatalog.list': async () => ({ agents: await client.listAgentCatalog() }),
};

/** Answers only when the list of machines shows which agents the machine has found. */
export const machineAgentCommands: Operations = {
  async 'machine.agents.refresh'(
    machineId: string,
    params: Record<string, unknown>,
    connectTimeoutMs?: number,
    responseTimeoutMs?: number,
  ) {
    const waits = { connectTimeoutMs, responseTimeoutMs };
    const found = await engineRuntime.requestMachine(machineId, 'agents.refresh', params, waits);
    if (found.ok) await refreshMachines();
    return found;
  },
};
