import { backoff } from '@/model/async/backoff';
import { UnsentError } from '@/model/machine/machineAnswer';
import type {
  RelayEventFrame,
  RelayRequestFrame,
  RelayResponseFrame,
} from '@/model/relay/relayFrame';
import { generateTraceId } from '@/model/relay/traceId';
import { callAll } from '@/sync/relay/callAll';
import { parseRelayFrame } from '@/sync/relay/connection/parseRelayFrame';
import type { RelayConnectionState } from '@/sync/relay/connection/relayClient';
import {
  RELAY_RESPONSE_TIMEOUT_MS,
  RelayRequests,
  stampRelayRequest,
} from '@/sync/relay/connection/relayRequests';
import {
  type RelayEnvironment,
  type RelaySocket,
  relayEnvironment,
} from '@/sync/relay/connection/relaySocket';

const HEARTBEAT_MS = 45_000;
/** After a close with one of these codes, the client does not connect again. */
const FINAL_CLOSE_CODES = [4001, 4003, 4004, 4009, 4406];
/** The close code that browsers report when the connection broke without a closing message. */
const BROKEN = 1006;

export interface RelayClientOptions {
  /** The address of this machine's own socket, without credentials. */
  url: string;
  token: string;
  onConnected?(): void;
  onDisconnected?(): void;
  onEvent?(frame: RelayEventFrame): void;
  onResponse?(frame: RelayResponseFrame): void;
}

/** The older way to connect: a socket for one machine only. Used if there is no socket that machines share. */
export class RelayClient {
  private socket: RelaySocket | null = null;
  private state: RelayConnectionState = 'disconnected';
  private isDisposed = false;
  private retries = 0;
  private heartbeat: ReturnType<typeof setTimeout> | undefined;
  private retry: ReturnType<typeof setTimeout> | undefined;
  private readonly requests = new RelayRequests();

  constructor(
    private readonly options: RelayClientOptions,
    private readonly environment: RelayEnvironment = relayEnvironment,
  ) {}

  connect(): void {
    if (this.isDisposed || this.state !== 'disconnected') return;
    clearTimeout(this.retry);
    this.state = 'connecting';
    const { url, token } = this.options;
    try {
      this.socket = this.environment.openSocket(
        `${url}${url.includes('?') ? '&' : '?'}token=${encodeURIComponent(token)}`,
        {
          opened: () => this.opened(),
          message: (text) => this.receive(text),
          closed: (code) => this.closed(code),
        },
      );
    } catch {
      this.cleanUp();
      this.scheduleRetry();
    }
  }

  disconnect(): void {
    this.isDisposed = true;
    this.cleanUp();
  }

  async send(
    frame: RelayRequestFrame,
    timeoutMs = RELAY_RESPONSE_TIMEOUT_MS,
  ): Promise<RelayResponseFrame> {
    if (this.state !== 'connected') throw new UnsentError('Not connected');
    const request = stampRelayRequest(frame, this.environment.now());
    const text = JSON.stringify(request);
    const answer = this.requests.wait(request.id, request.id, timeoutMs);
    this.socket?.send(text);
    return answer;
  }

  sendEvent(frame: RelayEventFrame): void {
    if (this.state !== 'connected') return;
    this.socket?.send(JSON.stringify({ ...frame, traceId: frame.traceId ?? generateTraceId() }));
  }

  getState(): RelayConnectionState {
    return this.state;
  }

  private opened(): void {
    this.state = 'connected';
    this.retries = 0;
    this.awaitHeartbeat();
    callAll([this.options.onConnected]);
  }

  private receive(text: string): void {
    const frame = parseRelayFrame(text);
    if (frame?.type === 'res') {
      this.requests.answer(frame.id, frame);
      callAll([this.options.onResponse], frame);
    } else if (frame?.type === 'event') {
      if (frame.event === 'tick') this.awaitHeartbeat();
      else callAll([this.options.onEvent], frame);
    }
  }

  private closed(code: number): void {
    this.cleanUp();
    callAll([this.options.onDisconnected]);
    if (!FINAL_CLOSE_CODES.includes(code)) this.scheduleRetry();
  }

  private awaitHeartbeat(): void {
    clearTimeout(this.heartbeat);
    this.heartbeat = setTimeout(() => this.closed(BROKEN), HEARTBEAT_MS);
  }

  private scheduleRetry(): void {
    if (this.isDisposed) return;
    const { random } = this.environment;
    const delay = backoff(this.retries, { baseMs: 1000, maxMs: 30_000, jitter: 0.2, random });
    this.retries += 1;
    clearTimeout(this.retry);
    this.retry = setTimeout(() => this.connect(), delay);
  }

  private cleanUp(): void {
    this.state = 'disconnected';
    clearTimeout(this.heartbeat);
    clearTimeout(this.retry);
    const { socket } = this;
    this.socket = null;
    socket?.close();
    this.requests.failAll();
  }
}
