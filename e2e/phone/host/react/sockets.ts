import WebSocket from 'ws';
import type { PhonePlatform } from '../../phone';
import type { Engine } from '../engine';
import { type Line, resolve } from '../line';
import type { Foreign } from '../realm';
import { fromApp } from '../realm';

/** The codes for a close frame without a code, and for a connection that broke without a close frame. */
const [NO_CODE, BROKEN] = [1005, 1006];

/** The native side of the app's `WebSocket`. */
export function createSockets(platform: PhonePlatform, { emit, hasEnded }: Engine, line: Line) {
  /**
   * The sockets whose connection is open. As in Android's library, `close` has no effect on a socket that is
   * still connecting.
   */
  const sockets = new Map<number, WebSocket>();
  const emitEvent = (name: string, data: object) => {
    if (!hasEnded()) emit(name, data);
  };

  /** Uses an open socket. If there is none with this id, Android reports a failure and then a close. */
  function use(id: number, act: (socket: WebSocket) => void) {
    const socket = sockets.get(id);
    if (socket) return act(socket);
    if (platform === 'ios') return;
    setImmediate(() => {
      emitEvent('websocketFailed', { id, message: 'client is null' });
      emitEvent('websocketClosed', { id, code: 0, reason: 'client is null' });
    });
  }

  const module = {
    connect(address: string, protocols: Foreign, options: Foreign, id: number) {
      const url = resolve(address, line);
      if (line.isCut) {
        const message = `Failed to connect to ${new URL(url).host}`;
        return void setImmediate(() => emitEvent('websocketFailed', { id, message }));
      }
      const headers = { origin: new URL(url).origin, ...fromApp(options?.headers ?? {}) };
      const socket = new WebSocket(url, fromApp<string[]>(protocols ?? []), { headers });
      socket.on('open', () => {
        sockets.set(id, socket);
        emitEvent('websocketOpen', { id, protocol: socket.protocol });
      });
      socket.on('message', (data: Buffer, isBinary) => {
        const type = isBinary ? 'binary' : 'text';
        emitEvent('websocketMessage', {
          id,
          type,
          data: data.toString(isBinary ? 'base64' : 'utf8'),
        });
      });
      let failed = false;
      socket.on('error', ({ message }) => {
        failed = true;
        sockets.delete(id);
        emitEvent('websocketFailed', { id, message });
      });
      socket.on('close', (code, reason) => {
        sockets.delete(id);
        // After a failed connection, the system reports no close.
        if (failed) return;
        if (platform === 'android' && (code === BROKEN || code === NO_CODE)) {
          emitEvent('websocketFailed', { id, message: null });
        } else if (code === BROKEN) {
          emitEvent('websocketClosed', { id, code: 1001, reason: 'Stream end encountered' });
        } else {
          emitEvent('websocketClosed', { id, code, reason: reason.toString() });
        }
      });
    },
    send: (text: string, id: number) => use(id, (socket) => socket.send(text)),
    sendBinary: (base64: string, id: number) =>
      use(id, (socket) => socket.send(Buffer.from(base64, 'base64'))),
    ping: (id: number) => use(id, (socket) => socket.ping()),
    close(code: number, reason: string, id: number) {
      sockets.get(id)?.close(code, reason);
      sockets.delete(id);
    },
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
