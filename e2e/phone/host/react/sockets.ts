import WebSocket from 'ws';
import type { Engine } from '../engine';
import type { Line } from '../line';
import type { Foreign } from '../realm';
import { taken } from '../realm';

/** The native half of the app's `WebSocket`. */
export function createSockets({ emit, hasEnded }: Engine, line: Line) {
  const sockets = new Map<number, WebSocket>();
  const tell = (name: string, data: object) => {
    if (!hasEnded()) emit(name, data);
  };

  const module = {
    connect(url: string, protocols: Foreign, options: Foreign, id: number) {
      if (line.isCut) {
        const message = `Failed to connect to ${new URL(url).host}`;
        return void setImmediate(() => tell('websocketFailed', { id, message }));
      }
      const headers = { origin: new URL(url).origin, ...taken(options?.headers ?? {}) };
      const socket = new WebSocket(url, taken<string[]>(protocols ?? []), { headers });
      socket.on('open', () => {
        sockets.set(id, socket);
        tell('websocketOpen', { id, protocol: socket.protocol });
      });
      socket.on('message', (data: Buffer, isBinary) => {
        const type = isBinary ? 'binary' : 'text';
        tell('websocketMessage', { id, type, data: data.toString(isBinary ? 'base64' : 'utf8') });
      });
      let failed = false;
      socket.on('error', ({ message }) => {
        failed = true;
        sockets.delete(id);
        tell('websocketFailed', { id, message });
      });
      socket.on('close', (code, reason) => {
        sockets.delete(id);
        // The system reports the one or the other.
        if (!failed) tell('websocketClosed', { id, code, reason: reason.toString() });
      });
    },
    send: (text: string, id: number) => sockets.get(id)?.send(text),
    sendBinary: (base64: string, id: number) =>
      sockets.get(id)?.send(Buffer.from(base64, 'base64')),
    ping: (id: number) => sockets.get(id)?.ping(),
    close: (code: number, reason: string, id: number) => sockets.get(id)?.close(code, reason),
    addListener() {},
    removeListeners() {},
  };

  return {
    module,
    open: () => [...sockets.values()].map(({ url }) => url),
    breakAll() {
      for (const socket of sockets.values()) socket.terminate();
    },
  };
}
