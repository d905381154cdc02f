import { signedInId } from '@/desktop/host/events';
import { thenPublishRevision } from '@/desktop/host/operations/agentRevision';
import type { Operations } from '@/desktop/host/operations/operation';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { db } from '@/storage/database/db';
import {
  agentAccountClient as client,
  isAgentAccountNotFound,
} from '@/sync/account/clients/agentAccountClient';

interface OfAgent {
  agentId: string;
}

/** Returns the service's answer, or the stored copy if no answer comes. Fails if the service refuses. */
async function answerOrStored<Result>(
  request: Promise<Result>,
  read: () => Promise<Result | undefined>,
) {
  try {
    return await request;
  } catch (error) {
    const stored = apiErrorStatus(error) === undefined ? await read() : undefined;
    if (stored === undefined) throw error;
    return stored;
  }
}

const storedAgents = () => db.getAgents(signedInId() ?? '');

export const agentCommands: Operations = {
  'agent.projection.list': async () => ({
    agents: await answerOrStored(client.listAgents(), async () => {
      const agents = await storedAgents();
      // An empty database does not mean that the account has no agents.
      return agents.length > 0 ? agents : undefined;
    }),
  }),
  'agent.projection.get': async (agentId: string) => ({
    agent: await answerOrStored(
      client.getAgent(agentId).catch((error) => {
        if (isAgentAccountNotFound(error)) return null;
        throw error;
      }),
      async () => (await storedAgents()).find(({ id }) => id === agentId),
    ),
  }),
};

export const agentOperations: Operations = {
  'agent.update': async ({ agentId, changes }: OfAgent & { changes: { pinned: boolean } }) => ({
    agent: await thenPublishRevision(client.updateAgent(agentId, changes)),
  }),
  'agent.delete': ({ agentId }: OfAgent) => thenPublishRevision(client.deleteAgent(agentId)),
  'agent.recover': async ({ agentId }: OfAgent) => ({
    agent: await thenPublishRevision(client.recoverAgent(agentId)),
  }),
};
