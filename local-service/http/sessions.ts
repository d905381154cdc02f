import type { FastifyInstance } from 'fastify';
import type { Session, SessionPatch } from '@/model/session/session';
import { HttpError } from '../errors';
import { newestPage, type UserStateChange } from '../state/sessions';
import type { ServiceState } from '../state/state';

interface ById {
  Params: { id: string };
}

type SessionInput = Pick<Session, 'machineId' | 'agentType' | 'workDir'> & SessionPatch;

export function sessionRoutes(app: FastifyInstance, state: ServiceState): void {
  const { accounts, machines, projects, sessions } = state;
  const userOf = (authorization?: string) => accounts.authenticate(authorization).account.user.id;

  const create = (userId: string, input: SessionInput, id?: string) => {
    const machine = machines.usableBy(userId, input.machineId);
    if (!machine) throw new HttpError(403, 'machine_forbidden');
    projects.ensure(userId, input.machineId, input.workDir);
    return sessions.add({ ...input, ...(id && { id }), userId, machineName: machine.name });
  };

  app.get<{ Querystring: { updatedAfter?: string; before?: string; limit?: string } }>(
    '/sessions',
    ({ headers, query }) => {
      const userId = userOf(headers.authorization);
      const limit = Number(query.limit ?? 50);
      // Sessions on a machine that is no longer shared with the person are hidden, but not deleted. They
      // return when the machine is shared again.
      const reachable = new Set(machines.visibleTo(userId).map(({ id }) => id));
      const isReachable = ({ machineId }: Session) => reachable.has(machineId);
      if (query.updatedAfter !== undefined) {
        const changed = sessions.changedAfter(userId, Number(query.updatedAfter));
        return { sessions: changed.filter(isReachable).slice(0, limit) };
      }
      const all = sessions.readableBy(userId).filter(isReachable);
      return { sessions: newestPage(all, limit, Number(query.before)) };
    },
  );

  app.get('/sessions/activities', ({ headers }) => ({
    activities: sessions
      .readableBy(userOf(headers.authorization))
      .flatMap(({ id, activity }) => (activity ? [{ sessionId: id, ...activity }] : [])),
  }));

  app.get<ById>('/sessions/index/:id', ({ headers, params }) => ({
    session: sessions.readable(userOf(headers.authorization), params.id),
  }));

  app.post<{ Body: SessionInput }>('/sessions', ({ headers, body }) => ({
    session: create(userOf(headers.authorization), body),
  }));

  // The client chooses the session's id. If the answer is lost, the client can repeat the request without
  // creating a second session.
  app.post<ById & { Body: SessionInput }>('/sessions/local/:id', ({ headers, params, body }) => {
    const userId = userOf(headers.authorization);
    const known = sessions.get(params.id);
    return { session: known ? sessions.owned(userId, known.id) : create(userId, body, params.id) };
  });

  app.patch<ById & { Body: SessionPatch }>('/sessions/:id', ({ headers, params, body }) => {
    const session = sessions.managed(userOf(headers.authorization), params.id);
    const { title, modelId, modelSource } = body;
    sessions.change(params.id, {
      ...(title !== undefined && {
        title,
        titleSource: 'vantorel_manual',
        titleLockedByUser: true,
        titleRevision: (session.titleRevision ?? 0) + 1,
      }),
      ...(modelId !== undefined && { modelId }),
      ...(modelSource !== undefined && { modelSource }),
    });
    return {};
  });

  app.patch<ById & { Body: UserStateChange }>(
    '/sessions/:id/user-state',
    ({ headers, params, body }) => {
      sessions.changeUserState(params.id, body, userOf(headers.authorization));
      return {};
    },
  );

  app.delete<ById>('/sessions/:id', ({ headers, params }) => {
    sessions.managed(userOf(headers.authorization), params.id);
    const { machineId, deletedAt, deletionRevision } = sessions.remove(params.id);
    machines.find(machineId)?.daemon.forget(params.id);
    return { deletedAt, deletionRevision };
  });
}
