/*
 * Reads and changes the account's agents through the account service. The two list and get
 * commands share `answerOrStored`, so they can fall back to the database, while update, delete and
 * recover have no stored fallback. Each change hands its unfinished request to
 * `thenPublishRevision`, which gives the command its result.
 */
import { signedInId } from '@/desktop/host/events';
import { thenPublishRevision } from '@/desktop/host/operations/agentRevision';
import type { Operations } from '@/desktop/host/operations/operation';
import type { Agent } from '@/model/agent/agent';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { db } from '@/storage/database/db';
import {
  agentAccountClient as client,
  isAgentAccountNotFound,
} from '@/sync/account/clients/agentAccountClient';

interface OfAgent {
  agentId: string;
}

/**
 * Returns the service's answer. If no answer comes, returns the stored copy, which is marked as old. Fails if the
 * service refuses.
 */
async function answerOrStored<Result extends object>(
  request: Promise<Result>,
  read: () => Promise<Result | undefined>,
): Promise<Result & { isOld?: true }> {
  try {
    return await request;
  } catch (error) {
    // `undefined` stands both for a refusal and for nothing stored, so both end in the request's
    // own error. If `read` itself fails, its error is thrown instead.
    const stored = apiErrorStatus(error) === undefined ? await read() : undefined;
    if (stored === undefined) throw error;
    return { ...stored, isOld: true };
  }
}

const storedAgents = () => db.getAgents(signedInId() ?? '');

async function newestAgent(agentId: string) {
  const agent = await client.getAgent(agentId).catch((error) => {
    // A missing agent is a real answer, not a failure. It gives `{ agent: null }` without `isOld`,
    // and the database isn't asked for a copy that may be out of date.
    if (isAgentAccountNotFound(error)) return null;
    throw error;
  });
  return { agent };
}

export const agentCommands: Operations = {
  'agent.projection.list': () =>
    answerOrStored<{ agents: Agent[] }>(
      client.listAgents().then((agents) => ({ agents })),
      async () => {
        const agents = await storedAgents();
        // An empty database does not mean that the account has no agents.
        return agents.length > 0 ? { agents } : undefined;
      },
    ),
  'agent.projection.get': (agentId: string) =>
    answerOrStored<{ agent: Agent | null }>(newestAgent(agentId), async () => {
      const agent = (await storedAgents()).find(({ id }) => id === agentId);
      // An agent that isn't stored gives `undefined` here, not an object, so the request's error
      // is thrown. A missing row doesn't prove that the agent doesn't exist.
      return agent && { agent };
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
