export interface RelaySocketEvents {
  opened?(): void;
  /** A text message. */
  message(text: string): void;
  binary?(bytes: Uint8Array): void;
  /** The socket could not connect, or broke. */
  failed?(): void;
  /** Comes last, also after a failure. `code` is 0 when the close carried none. */
  closed(code: number, reason: string): void;
}

export interface RelaySocket {
  /** Bytes leave as a binary message. May throw unless the socket is open. */
  send(data: string | Uint8Array): void;
  /** From now on the socket reports nothing more. */
  close(code?: number, reason?: string): void;
}

/** Throws when the socket cannot be created. The address holds the access token: never log it. */
export type OpenRelaySocket = (url: string, events: RelaySocketEvents) => RelaySocket;

export const openRelaySocket: OpenRelaySocket = (url, events) => {
  const socket = new WebSocket(url);
  socket.binaryType = 'arraybuffer';
  socket.onopen = () => events.opened?.();
  socket.onmessage = ({ data }) => {
    if (typeof data === 'string') events.message(data);
    else events.binary?.(new Uint8Array(data));
  };
  socket.onerror = () => {
    events.failed?.();
    socket.close();
  };
  socket.onclose = ({ code, reason }) => events.closed(code ?? 0, reason ?? '');
  return {
    send: (data) => socket.send(data as string | Uint8Array<ArrayBuffer>),
    close(code, reason) {
      socket.onmessage = socket.onclose = null;
      // Android ignores `close` until the socket is open. Without this the socket would stay open for good.
      socket.onopen = () => socket.close(code, reason);
      // Some platforms report an error when a socket is closed before it is open. It needs a handler.
      socket.onerror = () => {};
      socket.close(code, reason);
    },
  };
};

/** The sockets, clock and random numbers of the relay clients. Tests replace them. */
export interface RelayEnvironment {
  openSocket: OpenRelaySocket;
  now(): number;
  random(): number;
}

export const relayEnvironment: RelayEnvironment = {
  openSocket: openRelaySocket,
  now: () => Date.now(),
  random: () => Math.random(),
};
