import type { IncomingHttpHeaders, Server } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import { withoutApiPrefix } from './apiPrefix';
import { isLocalRequest } from './localOnly';
import type { RequestLog } from './requestLog';

const LARGEST_FRAME = 16 * 1024 * 1024;

export interface SocketRoute {
  path: string;
  /** What the log of requests calls an opening. */
  name: string;
  /** A client is let in before it is refused: a browser cannot read why a handshake failed. */
  accept(socket: WebSocket, query: URLSearchParams, headers: IncomingHttpHeaders): void;
}

/** Hands each socket to the route of its path. Gives the function that breaks them all. */
export function routeSockets(http: Server, log: RequestLog, routes: SocketRoute[]): () => void {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: LARGEST_FRAME });

  http.on('upgrade', (request, stream, head) => {
    const { url = '/', headers } = request;
    const { pathname, searchParams } = new URL(withoutApiPrefix(url), 'http://localhost');
    const route = routes.find(({ path }) => path === pathname);
    if (!route || !isLocalRequest(headers)) {
      stream.destroy();
      return;
    }
    sockets.handleUpgrade(request, stream, head, (socket) => {
      log.add({ name: route.name, url, headers });
      socket.on('error', () => socket.terminate());
      route.accept(socket, searchParams, headers);
    });
  });

  return () => {
    for (const socket of sockets.clients) socket.terminate();
    sockets.close();
  };
}
