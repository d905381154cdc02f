/*
 * Serves the release manifest, the newest version of the command-line tool and two fixed texts,
 * all without sign-in.
 */
import type { FastifyInstance } from 'fastify';
import type { ServiceState } from '../state/state';

/**
 * Each key is the path of a route and each value its text. The loop below registers them, so a new
 * entry needs no other change.
 */
const DOCUMENTS = {
  '/install.md':
    '# Install Vantorel\n\nRun `npm install -g vantorel@latest`, then `vantorel`, and enter the code that it shows on your phone.\n',
  '/skill.md':
    '# The Vantorel skill\n\n`vantorel agent discover` lists the AI tools of this computer.\n',
};

export function releaseRoutes(app: FastifyInstance, { releases }: ServiceState): void {
  app.get('/download/stable', () => releases.manifest);
  app.get('/registry/vantorel/latest', () => ({ version: releases.cliVersion }));
  for (const [path, text] of Object.entries(DOCUMENTS)) {
    app.get(path, (_request, reply) => reply.type('text/plain; charset=utf-8').send(text));
  }
}
