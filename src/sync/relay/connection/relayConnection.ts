import { backoff } from '@/model/async/backoff';
import { classifyRelayClose } from '@/model/relay/relayClose';
import {
  DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT,
  type RelayConnectivityEvent,
  type RelayConnectivityEventName,
  type RelayConnectivityReason,
  type RelayConnectivitySnapshot,
} from '@/model/relay/relayConnectivity';
import type { RelayControlFrame } from '@/model/relay/relayFrame';

const CONNECT_DEADLINE_MS = 10_000;
const HEARTBEAT_MS = 45_000;
const RETRY = { baseMs: 1000, maxMs: 30_000, jitter: 0.2 };

const VERSION_UNSUPPORTED = 4406;
const MACHINE_UNAVAILABLE = 4004;
/** The close code that browsers report when the connection broke without a closing message. */
const BROKEN = 1006;

/**
 * The states of the relay socket that all machines share. The service regularly sends a _tick_ to show that the
 * connection works. The socket counts as connected after the first tick.
 *
 *            connect              first tick
 *   idle ──────────────▶ connecting ───────▶ connected
 *                         ▲  │                   │
 *      connect, retry due │  │ deadline, closed, │ closed, no tick for 45 s
 *                         │  │ not created       │
 *                         │  ▼                   │
 *                        waiting ◀───────────────┤ if a new attempt may succeed
 *                        blocked ◀───────────────┘ if not: waits until the app calls
 *
 *   any but disposed ── network lost ──▶ offline ── network back ──▶ connecting
 *   any ── disconnect ──▶ disposed
 *   idle, waiting, blocked, disposed ── reconnect ──▶ connecting
 */
export type RelayStage =
  'idle' | 'connecting' | 'connected' | 'waiting' | 'blocked' | 'offline' | 'disposed';

export interface RelayConnection {
  stage: RelayStage;
  /** Whether the device was online at its last report. Also updated in the stage "disposed". */
  online: boolean;
  /** How many retries were scheduled since the last connection. The pauses grow with this number. */
  retries: number;
  /** How many sockets were closed with the code `MACHINE_UNAVAILABLE` since the last connection. */
  unavailableCloses: number;
  attemptStartedAt: number;
  /** The ids of the machines to which each new connection subscribes, in this order. */
  subscriptions: readonly string[];
  snapshot: RelayConnectivitySnapshot;
}

export const initialRelayConnection: RelayConnection = {
  stage: 'idle',
  online: true,
  retries: 0,
  unavailableCloses: 0,
  attemptStartedAt: 0,
  subscriptions: [],
  snapshot: DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT,
};

export type RelayConnectionEvent =
  /** The client's `connect` was called, or the retry timer has fired. */
  | { type: 'connect' }
  | { type: 'reconnect'; reason: string }
  | { type: 'disconnect' }
  | { type: 'network'; online: boolean }
  | { type: 'subscribe' | 'unsubscribe'; machineId: string }
  /** A heartbeat from the service itself, or from a machine through the service. */
  | { type: 'tick'; from: 'service' | 'machine' }
  | { type: 'closed'; code: number; reason: string }
  /** The socket could not be created. Ignored if another attempt has begun since, with another id. */
  | { type: 'notCreated'; connectionId: string }
  /** The first tick has not arrived in time. */
  | { type: 'deadline' }
  /** No tick has arrived for 45 s. */
  | { type: 'heartbeatMissed' };

export type RelayTimer = 'deadline' | 'heartbeat' | 'retry';

export type RelayEffect =
  | { type: 'open'; connectionId: string }
  /** Forget the socket and its timers, and fail the requests that wait for an answer. */
  | { type: 'drop' }
  | { type: 'startTimer'; timer: RelayTimer; ms: number }
  | { type: 'stopTimer'; timer: RelayTimer }
  | { type: 'control'; frame: RelayControlFrame }
  | { type: 'snapshot'; snapshot: RelayConnectivitySnapshot }
  | { type: 'event'; event: RelayConnectivityEvent }
  | { type: 'notify'; what: 'connected' | 'disconnected' | 'unavailable' }
  | { type: 'count'; metric: string };

export interface Moment {
  /** Epoch milliseconds. */
  now: number;
  /** Uniform in [0, 1). */
  random: number;
}

export function stepRelayConnection(
  connection: RelayConnection,
  event: RelayConnectionEvent,
  moment: Moment,
): { connection: RelayConnection; effects: RelayEffect[] } {
  const step = new Step(connection, moment);
  step.handle(event);
  return { connection: step.connection, effects: step.effects };
}

/** Collects the new state and the effects of one transition. */
class Step {
  readonly effects: RelayEffect[] = [];

  constructor(
    public connection: RelayConnection,
    private readonly moment: Moment,
  ) {}

  handle(event: RelayConnectionEvent): void {
    const { stage, online } = this.connection;
    const hasSocket = stage === 'connecting' || stage === 'connected';
    switch (event.type) {
      case 'connect':
        if (stage === 'idle' || stage === 'waiting' || stage === 'blocked') this.beginAttempt();
        return;
      case 'reconnect':
        if (online && !hasSocket) this.reconnect(event.reason);
        return;
      case 'disconnect':
        this.set({ stage: 'disposed' });
        this.effects.push({ type: 'drop' });
        return;
      case 'network':
        if (event.online !== online) this.changeNetwork(event.online);
        return;
      case 'subscribe':
      case 'unsubscribe':
        this.changeSubscription(event.type, event.machineId);
        return;
      case 'tick':
        if (stage === 'connecting' && event.from === 'service') this.establish();
        if (this.connection.stage === 'connected') {
          this.effects.push({ type: 'startTimer', timer: 'heartbeat', ms: HEARTBEAT_MS });
        }
        return;
      case 'closed':
        if (hasSocket) this.endSocket(event.code, event.reason);
        return;
      case 'heartbeatMissed':
        // Does not wait until the socket reports its close, which never happens if the network is gone.
        if (stage === 'connected') this.endSocket(BROKEN, '');
        return;
      case 'notCreated':
        if (
          stage === 'connecting' &&
          event.connectionId === this.connection.snapshot.connectionId
        ) {
          this.effects.push({ type: 'drop' });
          this.scheduleRetry('transient_transport', 0, 'websocket_constructor_failed');
        }
        return;
      case 'deadline':
        if (stage === 'connecting') this.missDeadline();
    }
  }

  private beginAttempt(): void {
    const { now, random } = this.moment;
    const suffix = Math.floor(random * 36 ** 8).toString(36);
    const connectionId = `relay_${now}_${suffix.padStart(8, '0')}`;
    const wasConnected = this.connection.snapshot.lastConnectedAt !== null;
    this.set({ stage: 'connecting', attemptStartedAt: now });
    this.effects.push({ type: 'stopTimer', timer: 'retry' });
    this.publish({
      phase: 'connecting',
      reason: wasConnected ? 'transient_transport' : 'initial_connect',
      closeCode: null,
      closeReason: null,
      retryable: true,
      nextRetryAt: null,
      connectionId,
    });
    this.emit('relay_connect_started');
    this.effects.push(
      { type: 'startTimer', timer: 'deadline', ms: CONNECT_DEADLINE_MS },
      { type: 'open', connectionId },
    );
  }

  private establish(): void {
    const { now } = this.moment;
    const { snapshot, attemptStartedAt, subscriptions } = this.connection;
    this.set({ stage: 'connected', retries: 0, unavailableCloses: 0 });
    this.effects.push({ type: 'stopTimer', timer: 'deadline' });
    this.publish({
      phase: 'connected',
      reason: 'initial_connect',
      closeCode: null,
      closeReason: null,
      retryable: true,
      retryAttempt: 0,
      nextRetryAt: null,
      disconnectedAt: null,
      lastConnectedAt: now,
    });
    const isFirst = snapshot.lastConnectedAt === null;
    this.emit(
      isFirst ? 'relay_connected' : 'relay_recovery_succeeded',
      Math.max(0, now - attemptStartedAt),
    );
    for (const machineId of subscriptions) this.control('subscribe', machineId);
    this.effects.push({ type: 'notify', what: 'connected' });
  }

  private endSocket(code: number, closeReason: string): void {
    const { reason, retryable } = classifyRelayClose(code, closeReason);
    const { unavailableCloses } = this.connection;
    this.effects.push({ type: 'count', metric: `relay.main.close_code.${code}` }, { type: 'drop' });
    this.effects.push({ type: 'notify', what: 'disconnected' });
    this.publishOutage({
      phase: retryable ? 'recovering' : 'blocked',
      reason,
      closeCode: code,
      closeReason: closeReason || null,
      retryable,
      retryAttempt: this.connection.retries,
      nextRetryAt: null,
    });
    this.emit('relay_disconnected');
    if (code === VERSION_UNSUPPORTED || code === MACHINE_UNAVAILABLE) {
      this.effects.push({ type: 'notify', what: 'unavailable' });
    }
    if (!retryable) {
      this.set({ stage: 'blocked' });
      this.emit('relay_recovery_failed');
      return;
    }
    if (code === MACHINE_UNAVAILABLE) {
      // The pause depends only on the number of these closes, not on other failures before them.
      this.set({ retries: unavailableCloses, unavailableCloses: unavailableCloses + 1 });
    }
    this.scheduleRetry(reason, code, closeReason);
  }

  private missDeadline(): void {
    this.effects.push({ type: 'count', metric: 'relay.main.connect_timeout' }, { type: 'drop' });
    this.effects.push({ type: 'notify', what: 'disconnected' });
    this.publishOutage({
      phase: 'recovering',
      reason: 'transient_transport',
      closeCode: 0,
      closeReason: 'connect_timeout',
      retryable: true,
      retryAttempt: this.connection.retries,
      nextRetryAt: null,
    });
    this.emit('relay_disconnected');
    this.scheduleRetry('transient_transport', 0, 'connect_timeout');
  }

  private scheduleRetry(
    reason: RelayConnectivityReason,
    closeCode: number,
    closeReason: string,
  ): void {
    const { now, random } = this.moment;
    const ms = backoff(this.connection.retries, { ...RETRY, random: () => random });
    const retries = this.connection.retries + 1;
    this.set({ stage: 'waiting', retries });
    this.publishOutage({
      phase: 'recovering',
      reason,
      closeCode,
      closeReason: closeReason || null,
      retryable: true,
      retryAttempt: retries,
      nextRetryAt: now + ms,
    });
    this.emit('relay_retry_scheduled');
    this.effects.push({ type: 'startTimer', timer: 'retry', ms });
  }

  private reconnect(reason: string): void {
    this.set({ retries: 0, unavailableCloses: 0 });
    this.emit(reason === 'watchdog' ? 'relay_watchdog_rebuild' : 'relay_manual_retry');
    this.beginAttempt();
  }

  private changeNetwork(online: boolean): void {
    this.set({ online });
    if (this.connection.stage === 'disposed') return;
    if (online) {
      this.reconnect('network-restored');
      return;
    }
    this.set({ stage: 'offline' });
    this.effects.push({ type: 'drop' });
    this.publishOutage({
      phase: 'offline',
      reason: 'network_offline',
      retryable: true,
      nextRetryAt: null,
    });
    this.effects.push({ type: 'notify', what: 'disconnected' });
    this.emit('relay_disconnected');
  }

  private changeSubscription(change: 'subscribe' | 'unsubscribe', machineId: string): void {
    const { subscriptions, stage } = this.connection;
    if (change === 'unsubscribe') {
      this.set({ subscriptions: subscriptions.filter((id) => id !== machineId) });
    } else if (!subscriptions.includes(machineId)) {
      this.set({ subscriptions: [...subscriptions, machineId] });
    }
    if (stage === 'connected') this.control(change, machineId);
  }

  private control(change: 'subscribe' | 'unsubscribe', machineId: string): void {
    this.effects.push({ type: 'control', frame: { type: `relay.${change}`, machineId } });
  }

  private publishOutage(change: Partial<RelayConnectivitySnapshot>): void {
    const disconnectedAt = this.connection.snapshot.disconnectedAt ?? this.moment.now;
    this.publish({ ...change, disconnectedAt });
  }

  private publish(change: Partial<RelayConnectivitySnapshot>): void {
    const snapshot = { ...this.connection.snapshot, ...change };
    this.set({ snapshot });
    this.effects.push({ type: 'snapshot', snapshot });
  }

  private emit(name: RelayConnectivityEventName, durationMs?: number): void {
    const { snapshot } = this.connection;
    const event: RelayConnectivityEvent = { name, snapshot, at: this.moment.now };
    if (durationMs !== undefined) event.durationMs = durationMs;
    this.effects.push({ type: 'event', event });
  }

  private set(change: Partial<RelayConnection>): void {
    this.connection = { ...this.connection, ...change };
  }
}
