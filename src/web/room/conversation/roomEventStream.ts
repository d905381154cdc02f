import { endAll } from '@/model/screen/whenever';
import { isRecord } from '@/model/value/isRecord';
import type { OpenRelaySocket, RelaySocket } from '@/sync/relay/connection/relaySocket';

export interface RoomEventStreamPorts {
  url: string;
  openSocket: OpenRelaySocket;
  isHidden(): boolean;
  /** Calls the listener when the page is hidden or shown. Returns the unsubscribe function. */
  onVisibility(listener: () => void): () => void;
  /** Called when the page is visible again. */
  onSeen(): void;
  /** Called when a connection has opened. Earlier events may have been missed. */
  onOpened(): void;
  onEvent(event: string, payload: unknown): void;
  onAccessEnded(): void;
}

const RECONNECT_MS = 1500;
/** The service closes the socket with one of these codes when the guest has lost the access. */
const ACCESS_ENDED: readonly number[] = [4401, 4403];

/**
 * Receives the events of one room while the page is visible. Returns the function that stops this.
 *
 *     hidden ─visible─▶ connected ──closed──▶ waiting
 *        ▲                 │  ▲                │  │
 *        └─────hidden──────┴──┼────────────────┘  │
 *                             └─────1500 ms───────┘
 */
export function followRoomEvents(ports: RoomEventStreamPorts): () => void {
  let socket: RelaySocket | null = null;
  let reconnection: ReturnType<typeof setTimeout> | undefined;

  function connect(): void {
    clearTimeout(reconnection);
    if (socket || ports.isHidden()) return;
    try {
      socket = ports.openSocket(ports.url, { opened: ports.onOpened, message: receive, closed });
    } catch {
      reconnectLater();
    }
  }

  function reconnectLater(): void {
    if (!ports.isHidden()) reconnection = setTimeout(connect, RECONNECT_MS);
  }

  function closed(code: number): void {
    socket = null;
    if (ACCESS_ENDED.includes(code)) ports.onAccessEnded();
    else reconnectLater();
  }

  function disconnect(): void {
    clearTimeout(reconnection);
    socket?.close();
    socket = null;
  }

  function receive(text: string): void {
    const frame = parse(text);
    if (isRecord(frame) && typeof frame.event === 'string') {
      ports.onEvent(frame.event, frame.payload);
    }
  }

  function visibilityChanged(): void {
    if (ports.isHidden()) disconnect();
    else {
      ports.onSeen();
      connect();
    }
  }

  const end = endAll(disconnect, ports.onVisibility(visibilityChanged));
  connect();
  return end;
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
