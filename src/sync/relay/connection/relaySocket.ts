export interface RelaySocketEvents {
  opened?(): void;
  /** A text message. */
  message(text: string): void;
  binary?(bytes: Uint8Array): void;
  /** The socket could not connect, or broke. */
  failed?(): void;
  /** Always called last, even after `failed`. `code` is 0 if the close had no code. */
  closed(code: number, reason: string): void;
}

export interface RelaySocket {
  /** Sends bytes as a binary message. May throw if the socket is not open. */
  send(data: string | Uint8Array): void;
  /** Closes the socket. None of the events is called any more. */
  close(code?: number, reason?: string): void;
}

/** Throws if the socket can't be created. The address contains the access token, so never log it. */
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
      // Android ignores `close` until the socket is open. Without this line, the socket would stay open.
      socket.onopen = () => socket.close(code, reason);
      // Some platforms report an error if a socket is closed before it is open, and require a handler.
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
