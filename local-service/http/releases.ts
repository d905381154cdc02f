import type { FastifyInstance } from 'fastify';
import { CLI_VERSION } from '../state/machines';

/** Nothing newer is out: neither an installer of the app nor a program for the machines. */
export function releaseRoutes(app: FastifyInstance): void {
  app.get('/download/stable', () => ({ version: '1.0.0', platforms: {} }));
  app.get('/registry/vantorel/latest', () => ({ version: CLI_VERSION }));
}
