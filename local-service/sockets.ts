import type { IncomingHttpHeaders, Server } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import { withoutApiPrefix } from './apiPrefix';
import { isLocalRequest } from './localOnly';
import type { RequestLog } from './requestLog';

const LARGEST_FRAME = 16 * 1024 * 1024;

export interface SocketRoute {
  path: string;
  /** The name of the opened socket in the request log. */
  name: string;
  /**
   * Called with an open socket. Uses the socket, or closes it with a reason. Nobody is refused during the
   * handshake, because a browser can't read why a handshake has failed.
   */
  accept(socket: WebSocket, query: URLSearchParams, headers: IncomingHttpHeaders): void;
}

/** Passes each socket to the route of its path. The returned function breaks all connections. */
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
