/*
 * Maps the HTTP requests for agents to the stores in the service's state. Handlers take the user
 * from the authorization header and pass that id to the agent store with the agent's own id, and
 * the returned object becomes the JSON answer.
 */
import type { FastifyInstance } from 'fastify';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { HttpError } from '../errors';
import type { ServiceState } from '../state/state';

interface ById {
  Params: { id: string };
}

export function agentRoutes(app: FastifyInstance, state: ServiceState): void {
  const { accounts, agents, machines, pictures } = state;
  const userOf = (authorization?: string) => accounts.authenticate(authorization).account.user.id;

  app.get('/agents', ({ headers }) => ({ agents: agents.list(userOf(headers.authorization)) }));

  app.post<{ Body: AgentWorkspaceDraft }>('/agents', ({ headers, body }) => ({
    agent: agents.add(userOf(headers.authorization), body),
  }));

  app.post<{ Body: { draft: unknown } }>('/agents/configure-draft', ({ headers, body }) => {
    // The id is not needed, but the call keeps the authentication that the other routes have. The
    // draft goes back unchanged and is not stored.
    userOf(headers.authorization);
    return { draft: body.draft };
  });

  app.get<ById>('/agents/:id', ({ headers, params }) => ({
    agent: agents.get(userOf(headers.authorization), params.id),
  }));

  app.patch<ById & { Body: Partial<AgentWorkspaceDraft> & { pinned?: boolean } }>(
    '/agents/:id',
    ({ headers, params, body }) => {
      const userId = userOf(headers.authorization);
      // Taking `permissionConfirmation` out here keeps it from being stored with the other fields.
      const { pinned, permissionConfirmation, runtimeAdapter, ...fields } = body;
      // `false` also counts, as it unpins. A body with `pinned` changes nothing else, even if it
      // has other fields.
      if (pinned !== undefined) return { agent: agents.pin(userId, params.id, pinned) };
      // An empty or null `runtimeAdapter` is left out, so it does not overwrite the present one.
      const changes = { ...fields, ...(runtimeAdapter && { runtimeAdapter }) };
      return { agent: agents.change(userId, params.id, changes) };
    },
  );

  app.delete<ById>('/agents/:id', ({ headers, params }) => {
    agents.remove(userOf(headers.authorization), params.id);
    return {};
  });

  app.put<ById & { Body: Buffer }>('/agents/:id/avatar', ({ headers, params, body }) => {
    const avatar = pictures.add(body, headers['content-type']);
    agents.change(userOf(headers.authorization), params.id, { avatar });
    return { avatar };
  });

  app.delete<ById>('/agents/:id/avatar', ({ headers, params }) => {
    agents.change(userOf(headers.authorization), params.id, { avatar: null });
    return {};
  });

  app.post<ById>('/agents/:id/recover', ({ headers, params }) => {
    // Recovery only resets these two fields; no repair is run.
    const changes = { availability: 'ready', repairAction: null };
    return { agent: agents.change(userOf(headers.authorization), params.id, changes) };
  });

  app.post<ById & { Body: { assignmentIntentId: string } }>(
    '/agents/:id/sessions',
    ({ headers, params, body }) => {
      const userId = userOf(headers.authorization);
      const { machineId } = agents.get(userId, params.id);
      // Checked before `assign`, so a refused request creates no session.
      if (!machines.usableBy(userId, machineId)) throw new HttpError(403, 'machine_forbidden');
      return { session: agents.assign(userId, params.id, body.assignmentIntentId) };
    },
  );
}
