/*
 * Serves a person's projects and the sessions in them. Each project belongs to a machine and a
 * working directory, and each route first turns the authorization header into a user id, with
 * which the state is asked. Sessions are read in pages from the newest backwards, and the same
 * paging helper finds the oldest ones for pruning.
 */
import type { FastifyInstance } from 'fastify';
import type { ProjectDefaults } from '@/model/project/project';
import { HttpError } from '../errors';
import { newestPage } from '../state/sessions';
import type { ServiceState } from '../state/state';

interface ById {
  Params: { id: string };
}

export function projectRoutes(app: FastifyInstance, state: ServiceState): void {
  const { accounts, machines, projects, sessions } = state;
  const userOf = (authorization?: string) => accounts.authenticate(authorization).account.user.id;

  app.get('/projects', ({ headers }) => ({
    projects: projects.list(userOf(headers.authorization)),
  }));

  app.post<{ Body: { machineId: string; workDir: string } }>('/projects', ({ headers, body }) => {
    const userId = userOf(headers.authorization);
    // Checked before ensure, so a refused request leaves no project behind.
    if (!machines.usableBy(userId, body.machineId)) throw new HttpError(403, 'machine_forbidden');
    const id = projects.ensure(userId, body.machineId, body.workDir);
    // The project is read back from the list, so it has the same form as in the answer of GET
    // /projects.
    return { project: projects.list(userId).find((project) => project.id === id) };
  });

  app.get<ById & { Querystring: { limit?: string; before?: string } }>(
    '/projects/:id/sessions',
    ({ headers, params, query }) => {
      const all = projects.sessionsOf(userOf(headers.authorization), params.id);
      const limit = Number(query.limit ?? 100);
      // Asks for one session more than wanted. With a limit of 100, a result of 101 shows that
      // older ones exist; the extra one is cut off and hasMore is true.
      const page = newestPage(all, limit + 1, Number(query.before));
      return { sessions: page.slice(0, limit), hasMore: page.length > limit };
    },
  );

  app.patch<ById & { Body: Partial<ProjectDefaults> }>(
    '/projects/:id/defaults',
    ({ headers, params, body: { defaultAgentType, defaultModelId = null } }) => {
      const userId = userOf(headers.authorization);
      // The agent is required, but the model isn't: a request without a model passes null on as
      // the default model.
      if (!defaultAgentType) throw new HttpError(400, 'default_agent_required');
      return {
        project: projects.setDefaults(userId, params.id, { defaultAgentType, defaultModelId }),
      };
    },
  );

  app.delete<ById>('/projects/:id', ({ headers, params }) => ({
    deletedSessionIds: projects.remove(userOf(headers.authorization), params.id),
  }));

  // Deletes the oldest sessions, except those that are pinned or in which an agent is working.
  app.post<ById & { Body: { count?: number } }>(
    '/projects/:id/sessions/prune-oldest',
    ({ headers, params, body }) => {
      const all = projects.sessionsOf(userOf(headers.authorization), params.id);
      // The list runs from new to old, so its end holds the oldest. Of 30 sessions, the default of
      // 20 takes the 11th to the 30th; of 12 sessions, it takes all.
      const oldest = newestPage(all, all.length).slice(-(body.count ?? 20));
      // Protected sessions aren't replaced by younger ones. If 3 of the 20 oldest are pinned, 17
      // are deleted and protectedCount is 3.
      const pruned = oldest.filter(({ activity, userState }) => !activity && !userState?.pinnedAt);
      for (const { id } of pruned) sessions.remove(id);
      return {
        deletedSessionIds: pruned.map(({ id }) => id),
        protectedCount: oldest.length - pruned.length,
      };
    },
  );
}
