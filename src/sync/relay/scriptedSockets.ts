import type { RelayFrame } from '@/model/relayFrame';
import type { RelayEnvironment, RelaySocketEvents } from '@/sync/relay/relaySocket';

export interface ScriptedSocket {
  url: URL;
  sent: RelayFrame[];
  isClosed: boolean;
  /** What the service does. */
  says(frame: object): void;
  ticks(): void;
  closes(code: number, reason?: string): void;
}

/** For tests: sockets that do what the test says, and an even clock without jitter. */
export function scriptedSockets() {
  const sockets: ScriptedSocket[] = [];
  const script = { refusesToOpen: false };

  const openSocket = (url: string, events: RelaySocketEvents) => {
    if (script.refusesToOpen) throw new Error(`cannot open ${url}`);
    const says = (frame: object) => {
      if (!socket.isClosed) events.message(JSON.stringify(frame));
    };
    const socket: ScriptedSocket = {
      url: new URL(url),
      sent: [],
      isClosed: false,
      says,
      ticks: () => says({ type: 'event', event: 'tick' }),
      closes(code, reason = '') {
        if (!socket.isClosed) events.closed(code, reason);
      },
    };
    sockets.push(socket);
    events.opened?.();
    return {
      send: (text: string) => void socket.sent.push(JSON.parse(text)),
      close: () => {
        socket.isClosed = true;
      },
    };
  };

  const environment: RelayEnvironment = { openSocket, now: () => Date.now(), random: () => 0.5 };
  return {
    environment,
    script,
    sockets,
    get latest(): ScriptedSocket {
      const socket = sockets.at(-1);
      if (!socket) throw new Error('No socket was opened');
      return socket;
    },
  };
}
