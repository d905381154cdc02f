import type { FastifyInstance } from 'fastify';
import type { ScheduleChange } from '../state/schedules';
import type { ServiceState } from '../state/state';

export function scheduleRoutes(app: FastifyInstance, { accounts, schedules }: ServiceState): void {
  const userOf = (authorization?: string) => accounts.authenticate(authorization).account.user.id;

  app.get<{ Querystring: { sessionId?: string; roomId?: string } }>(
    '/schedules',
    ({ headers, query }) => ({ tasks: schedules.list(userOf(headers.authorization), query) }),
  );

  app.post<{ Body: ScheduleChange }>('/schedules', ({ headers, body }) => {
    schedules.change(userOf(headers.authorization), body);
    return {};
  });
}
