interface Heart {
  ping(): void;
  /** Nothing has arrived since the last ping, although the other side usually answers. */
  silent(): void;
}

/**
 * Finds out whether an open socket still reaches the service. Without pings, a phone that has changed its network
 * would wait minutes for the end of its old connection. The first ping leaves at once, all others after `everyMs`.
 * Until the service has answered a ping, its silence means nothing.
 */
export function startPulse(everyMs: number, { ping, silent }: Heart) {
  let answersPings = false;
  let isHeard = true;

  function beat(): void {
    const wasHeard = isHeard;
    isHeard = false;
    ping();
    if (answersPings && !wasHeard) silent();
  }

  const beats = setInterval(beat, everyMs);
  beat();
  return {
    /** To be called for everything that arrives. */
    hear(type?: unknown): void {
      isHeard = true;
      answersPings ||= type === 'pong';
    },
    stop: () => clearInterval(beats),
  };
}

export type SocketPulse = ReturnType<typeof startPulse>;
