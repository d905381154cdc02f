/*
 * Builds the HTTP server of the local service and returns it without listening. A request first
 * loses its API prefix, then passes the check for local use, then the request log and the faults,
 * and after that reaches its route. The hooks for faults share two weak maps keyed by the request,
 * so a fault picked before the handler can still change the answer after it. Errors thrown on the
 * way end in one handler, which answers with JSON.
 */
import { setTimeout as pause } from 'node:timers/promises';
import Fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest } from 'fastify';
import { withoutApiPrefix } from '../apiPrefix';
import { HttpError } from '../errors';
import type { Fault, Faults } from '../faults';
import { isLocalRequest } from '../localOnly';
import { type LoggedRequest, type RequestLog, shorten } from '../requestLog';
import type { ServiceState } from '../state/state';
import { agentRoutes } from './agents';
import { authRoutes } from './auth';
import { machineRoutes } from './machines';
import { projectRoutes } from './projects';
import { releaseRoutes } from './releases';
import { roomBrowserRoutes } from './roomBrowser';
import { roomConversationRoutes } from './roomConversation';
import { roomGuestRoutes } from './roomGuests';
import { roomInvitationRoutes } from './roomInvitations';
import { roomStorageRoutes } from './roomStorage';
import { roomRoutes } from './rooms';
import { scheduleRoutes } from './schedules';
import { sessionRoutes } from './sessions';
import { thisComputerRoutes } from './thisComputer';
import { voiceDraftRoutes } from './voiceDrafts';

/**
 * Equals 115,343,360 bytes. Fastify refuses a longer body with 413 before the route's handler
 * runs.
 */
const LARGEST_BODY = 110 * 1024 * 1024;
/** This header marks the second copy of a request. The fault "repeat" sends such copies. */
const REPEATED = 'x-local-repeated';

export function createApp(state: ServiceState, log: RequestLog, faults: Faults): FastifyInstance {
  const app = Fastify({
    bodyLimit: LARGEST_BODY,
    forceCloseConnections: true,
    routerOptions: { maxParamLength: 1000 },
    // Runs before routing, so request.url has no prefix, while request.originalUrl keeps the
    // address that was sent.
    rewriteUrl: ({ url = '/' }) => withoutApiPrefix(url),
  });
  // Bodies that are no JSON, such as pictures, are passed on as bytes.
  app.addContentTypeParser('*', { parseAs: 'buffer' }, (_request, body, done) => done(null, body));
  // Throwing leads unknown addresses through the error handler below, so they get the same form of
  // answer as other errors.
  app.setNotFoundHandler(() => {
    throw new HttpError(404, 'not_found');
  });
  app.setErrorHandler((error, _request, reply) => {
    const status = error instanceof HttpError ? error.status : statusOf(error);
    return reply.code(status).send({ error: (error as Error).message });
  });

  // Hooks run in the order in which they are added. A refused page or a preflight ends in the
  // first one, so it is not logged and uses up no fault.
  allowOtherOrigins(app);
  logAndApplyFaults(app, log, faults);

  app.get('/health', () => ({ ok: true }));
  for (const routes of [
    authRoutes,
    sessionRoutes,
    projectRoutes,
    machineRoutes,
    roomRoutes,
    roomConversationRoutes,
    roomStorageRoutes,
    roomBrowserRoutes,
    roomGuestRoutes,
    scheduleRoutes,
    roomInvitationRoutes,
    agentRoutes,
    releaseRoutes,
    voiceDraftRoutes,
    thisComputerRoutes,
  ]) {
    routes(app, state);
  }
  return app;
}

/**
 * Refuses requests of web pages from outside the local network. Allows those of the app in a browser,
 * although the app's page has another port. Some of the app's requests contain cookies.
 */
function allowOtherOrigins(app: FastifyInstance): void {
  app.addHook('onRequest', async (request, reply) => {
    if (!isLocalRequest(request.headers)) throw new HttpError(403, 'local_use_only');
    const { origin } = request.headers;
    if (!origin) return;
    // With credentials, browsers don't accept "*" as the allowed origin, so the request's own
    // origin is repeated. Vary keeps a cache from giving this answer to another origin.
    reply.headers({
      'access-control-allow-origin': origin,
      'access-control-allow-credentials': 'true',
      vary: 'Origin',
    });
    // From here on, only preflights are handled. They are answered in this hook with 204 and reach
    // no route.
    if (request.method !== 'OPTIONS') return;
    const asked = request.headers['access-control-request-headers'];
    reply.headers({
      'access-control-allow-methods': 'GET, POST, PUT, PATCH, DELETE',
      'access-control-max-age': '600',
      ...(asked && { 'access-control-allow-headers': asked }),
    });
    return reply.code(204).send();
  });
}

function logAndApplyFaults(app: FastifyInstance, log: RequestLog, faults: Faults): void {
  const logged = new WeakMap<FastifyRequest, LoggedRequest>();
  const appliedFaults = new WeakMap<FastifyRequest, Fault>();
  // A test's own control requests, and the second copies of requests, are not logged and get no faults.
  const isCall = ({ url, headers }: FastifyRequest) =>
    !url.startsWith('/__control') && !(REPEATED in headers);

  // The body isn't parsed yet at this stage. The entry is added without it, so a request whose
  // body can't be parsed is logged too.
  app.addHook('onRequest', async (request) => {
    if (!isCall(request)) return;
    const { originalUrl: url, headers } = request;
    logged.set(request, log.add({ name: nameOf(request), url, headers }));
  });

  // The body is parsed by now and can be added to the entry. If applyFault sends or hijacks the
  // reply, the route's handler doesn't run; if it returns undefined, the request goes on.
  app.addHook('preHandler', async (request, reply) => {
    if (!isCall(request)) return;
    const entry = logged.get(request);
    if (entry) entry.body = shorten(request.body);
    const fault = faults.consume(nameOf(request));
    if (!fault) return;
    appliedFaults.set(request, fault);
    return applyFault(app, fault, request, reply);
  });

  // Fields of the fault replace those of the same name at the top level: { ok: true } altered by {
  // ok: false } becomes { ok: false }. Fastify skips this hook for strings, buffers and streams.
  app.addHook('preSerialization', async (request, _reply, answer) => {
    const fault = appliedFaults.get(request);
    return fault?.type === 'alter' ? { ...(answer as object), ...fault.answer } : answer;
  });

  // The handler has already run, so its changes to the state stay, although the client doesn't
  // learn of them. Without a status the connection is cut; with one, such as 502, the client gets
  // that status and a general error.
  app.addHook('onSend', async (request, reply, payload) => {
    const fault = appliedFaults.get(request);
    if (fault?.type !== 'loseAnswer') return payload;
    if (!fault.status) request.raw.socket.destroy();
    reply.code(fault.status ?? 500);
    return '{"error":"internal"}';
  });
}

async function applyFault(
  app: FastifyInstance,
  fault: Fault,
  request: FastifyRequest,
  reply: FastifyReply,
): Promise<unknown> {
  // The types "alter" and "loseAnswer" do nothing here. They take the default branch, and the
  // later hooks find them in appliedFaults.
  switch (fault.type) {
    case 'refuse': {
      const { status = 500, error = 'refused', text } = fault;
      return reply.code(status).send(text ?? { error });
    }
    // Status 307 makes the client send the same method and body again, to the address it used
    // before.
    case 'redirect':
      return reply.redirect(request.originalUrl, 307);
    case 'hang':
      // After hijack, Fastify sends no answer of its own. The connection stays open until the
      // client gives up or the server closes, which forceCloseConnections makes possible.
      reply.hijack();
      return reply;
    case 'wait':
      // Without a reference, the timer doesn't keep the process alive.
      await pause(fault.ms, undefined, { ref: false });
      return undefined;
    case 'repeat': {
      const { method, url, body } = request;
      // The body is written anew for the copy, and may then have another length.
      const { 'content-length': _, ...headers } = request.headers;
      // The copy runs to its end first and its answer is dropped. Then the original goes on, so
      // the handler runs twice and the client sees the second result. The added header keeps the
      // copy from being logged or getting a fault itself.
      await app.inject({
        method: method as 'GET',
        url,
        headers: { ...headers, [REPEATED]: '1' },
        ...(body !== undefined && { payload: body as object }),
      });
      return undefined;
    }
    default:
      return undefined;
  }
}

/**
 * The key for log entries and faults: a GET of /projects/p1/sessions?limit=5 becomes "GET
 * /projects/p1/sessions".
 */
const nameOf = ({ method, url }: FastifyRequest) => `${method} ${url.split('?')[0]}`;

/**
 * Fastify's own errors carry a statusCode, such as 413 for too large a body. Errors without one,
 * such as a TypeError in a handler, become 500.
 */
function statusOf(error: unknown): number {
  const { statusCode } = error as { statusCode?: number };
  return statusCode ?? 500;
}
