import type { RelayFrame } from '@/model/relay/relayFrame';
import type { RelayEnvironment, RelaySocketEvents } from '@/sync/relay/connection/relaySocket';

export interface ScriptedSocket<Frame = RelayFrame> {
  url: URL;
  sent: Frame[];
  sentBinary: Uint8Array[];
  isClosed: boolean;
  /** The code and the reason with which the client closed the socket. */
  closedWith?: { code?: number; reason?: string };
  /** With this function and those below, the test plays the service. */
  opens(): void;
  says(frame: object): void;
  saysBinary(bytes: Uint8Array): void;
  ticks(): void;
  /** An error, and the close that follows it. */
  fails(): void;
  closes(code: number, reason?: string): void;
}

/** For tests: sockets that do what the test says, and a "random" number that is always the same. */
export function scriptedSockets<Frame = RelayFrame>({ opensAtOnce = true } = {}) {
  const sockets: ScriptedSocket<Frame>[] = [];
  const script = { refusesToOpen: false };

  const openSocket = (url: string, events: RelaySocketEvents) => {
    if (script.refusesToOpen) throw new Error(`cannot open ${url}`);
    const says = (frame: object) => {
      if (!socket.isClosed) events.message(JSON.stringify(frame));
    };
    const socket: ScriptedSocket<Frame> = {
      url: new URL(url),
      sent: [],
      sentBinary: [],
      isClosed: false,
      opens() {
        if (!socket.isClosed) events.opened?.();
      },
      says,
      saysBinary(bytes) {
        if (!socket.isClosed) events.binary?.(bytes);
      },
      fails() {
        if (!socket.isClosed) events.failed?.();
        socket.closes(1006);
      },
      ticks: () => says({ type: 'event', event: 'tick' }),
      closes(code, reason = '') {
        if (!socket.isClosed) events.closed(code, reason);
      },
    };
    sockets.push(socket);
    if (opensAtOnce) socket.opens();
    return {
      send(data: string | Uint8Array) {
        if (typeof data === 'string') socket.sent.push(JSON.parse(data));
        else socket.sentBinary.push(data);
      },
      close(code?: number, reason?: string) {
        socket.isClosed = true;
        socket.closedWith ??= { code, reason };
      },
    };
  };

  const environment: RelayEnvironment = { openSocket, now: () => Date.now(), random: () => 0.5 };
  return {
    environment,
    script,
    sockets,
    get latest(): ScriptedSocket<Frame> {
      const socket = sockets.at(-1);
      if (!socket) throw new Error('No socket was opened');
      return socket;
    },
  };
}
