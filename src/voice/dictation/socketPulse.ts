interface Heart {
  ping(): void;
  /**
   * Nothing has arrived since the last ping. The socket is probably lost, if the service has ever answered a ping.
   * Called again with each ping.
   */
  silent(): void;
}

/**
 * Finds out whether an open socket still reaches the service. Without pings, a phone that has changed its network
 * would wait minutes for the end of its old connection. The first ping leaves at once, the next ones after `everyMs`.
 */
export function startPulse(everyMs: number, { ping, silent }: Heart) {
  let isHeard = true;

  function beat(): void {
    const wasHeard = isHeard;
    isHeard = false;
    ping();
    if (!wasHeard) silent();
  }

  const beats = setInterval(beat, everyMs);
  beat();
  return {
    /** To be called for everything that arrives. */
    hear(): void {
      isHeard = true;
    },
    stop: () => clearInterval(beats),
  };
}

export type SocketPulse = ReturnType<typeof startPulse>;
