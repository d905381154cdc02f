export interface RelaySocketEvents {
  opened?(): void;
  /** A text message. */
  message(text: string): void;
  /** Comes last, also after a failure. `code` is 0 when the close carried none. */
  closed(code: number, reason: string): void;
}

export interface RelaySocket {
  send(text: string): void;
  /** From now on the socket reports nothing more. */
  close(): void;
}

/** Throws when the socket cannot be created. The address holds the access token: never log it. */
export type OpenRelaySocket = (url: string, events: RelaySocketEvents) => RelaySocket;

export const openRelaySocket: OpenRelaySocket = (url, events) => {
  const socket = new WebSocket(url);
  socket.onopen = () => events.opened?.();
  socket.onmessage = ({ data }) => {
    if (typeof data === 'string') events.message(data);
  };
  socket.onerror = () => socket.close();
  socket.onclose = ({ code, reason }) => events.closed(code ?? 0, reason ?? '');
  return {
    send: (text) => socket.send(text),
    close() {
      socket.onopen = socket.onmessage = socket.onclose = null;
      // Closing an unfinished connection is an error to some platforms; somebody has to take it.
      socket.onerror = () => {};
      socket.close();
    },
  };
};

/** What the relay clients take from outside; tests replace it. */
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
