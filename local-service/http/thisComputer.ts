import type { FastifyInstance } from 'fastify';
import type { DesktopControlStatus } from '@/platform/desktopHost/bridge';
import type { ServiceState } from '../state/state';

/** The requests of a desktop app to the daemon on its own computer. */
export function thisComputerRoutes(app: FastifyInstance, state: ServiceState): void {
  const status = (): DesktopControlStatus => {
    const record = state.machines.find(state.thisComputer)?.record;
    return {
      machineId: record?.id,
      running: !!record && !record.remoteAccessDisabledAt,
      paired: !!record,
      stale: false,
      remoteAccessDisabled: !!record?.remoteAccessDisabledAt,
      launcher: 'global-cli',
      cliVersion: record?.cliVersion,
    };
  };

  app.get('/this-computer', status);

  app.post('/this-computer/start', () => {
    state.machines.change(state.thisComputer, { remoteAccessDisabledAt: null, online: true });
    return status();
  });

  app.post('/this-computer/stop', () => {
    const remoteAccessDisabledAt = new Date().toISOString();
    state.machines.change(state.thisComputer, { remoteAccessDisabledAt, online: false });
    return status();
  });

  app.get('/this-computer/log', (_request, reply) =>
    reply.type('text/plain; charset=utf-8').send(JSON.stringify(status(), null, 2)),
  );
}
