import { afterEach, beforeEach, expect, it, test, vi } from 'vitest';
import type { RelayFrame } from '@/model/relay/relayFrame';
import {
  type ScriptedSocket,
  scriptedSockets,
} from '@/sync/relay/connection/testing/scriptedSockets';
import { RelayConnectionError, RelayManager } from '@/sync/relay/relayManager';
import {
  getRelayManager,
  setRelayManager,
  subscribeRelayConnectivity,
} from '@/sync/relay/relayRegistry';
import { subscribeToMachine } from '@/sync/relay/subscribeToMachine';

beforeEach(() => {
  vi.useFakeTimers();
});

afterEach(() => {
  setRelayManager(null);
  vi.useRealTimers();
});

function setUp({ isShared = true } = {}) {
  const service = scriptedSockets();
  const auth = { token: 'token' as string | null, onRequired: vi.fn() };
  const manager = new RelayManager(
    {
      buildUrl: (machineId) => `wss://relay.example/relay/${machineId}`,
      ...(isShared && { buildClientUrl: () => 'wss://relay.example/relay/client' }),
      getToken: () => auth.token,
      onAuthRequired: auth.onRequired,
    },
    service.environment,
  );
  return { manager, service, auth };
}

const REQUEST = { type: 'req', method: 'chat.status' } as const;

const controls = ({ sent }: ScriptedSocket): string[] =>
  sent.flatMap((frame) =>
    frame.type === 'relay.subscribe' || frame.type === 'relay.unsubscribe'
      ? [`${frame.type.slice(6)} ${frame.machineId}`]
      : [],
  );

function answer(socket: ScriptedSocket, payload: unknown): void {
  const isRequest = (frame: RelayFrame) => frame.type === 'relay' && frame.frame.type === 'req';
  const request = socket.sent.findLast(isRequest);
  if (request?.type !== 'relay' || request.frame.type !== 'req') throw new Error('No request');
  const { id } = request.frame;
  const { machineId } = request;
  socket.says({ type: 'relay', machineId, frame: { type: 'res', id, ok: true, payload } });
}

it('unsubscribes a machine only when its last user has released it', () => {
  const { manager, service } = setUp();
  const [first, second] = [vi.fn(), vi.fn()];
  manager.acquire('m', first);
  manager.acquire('m', second);
  service.latest.ticks();
  const says = () =>
    service.latest.says({ type: 'relay', machineId: 'm', frame: { type: 'event', event: 'x' } });
  says();
  manager.release('m', first);
  says();
  expect(controls(service.latest)).toEqual(['subscribe m']);
  manager.release('m', second);
  says();
  expect(controls(service.latest)).toEqual(['subscribe m', 'unsubscribe m']);
  expect([first, second].map((handler) => handler.mock.calls.length)).toEqual([1, 2]);
});

it("passes every event to the event handler, even if a screen's handler throws", () => {
  const { manager, service } = setUp();
  const report = vi.spyOn(console, 'error').mockImplementation(() => {});
  const heard: string[] = [];
  manager.setEventHandler((machineId, { event }) => heard.push(`${machineId}:${event}`));
  manager.acquire('m', () => {
    throw new Error('broken screen');
  });
  service.latest.ticks();
  service.latest.says({ type: 'relay', machineId: 'm', frame: { type: 'event', event: 'a' } });
  service.latest.says({ type: 'event', event: 'b', payload: { machineId: 'n' } });
  service.latest.says({ type: 'event', event: 'c' });
  expect(heard).toEqual(['m:a', 'n:b', ':c']);
  report.mockRestore();
});

it('waits for the connection, sends, and releases the machine', async () => {
  const { manager, service } = setUp();
  const response = manager.sendWhenReady('m', REQUEST);
  vi.advanceTimersByTime(9000);
  service.latest.ticks();
  await vi.advanceTimersByTimeAsync(0);
  answer(service.latest, 'idle');
  expect(await response).toMatchObject({ ok: true, payload: 'idle' });
  expect(controls(service.latest)).toEqual(['subscribe m', 'unsubscribe m']);
  expect(manager.getClient('m')).toBeNull();
});

test.each<[string, string, (context: ReturnType<typeof setUp>) => void]>([
  ['no connection comes', 'transient_transport', () => vi.advanceTimersByTime(10_000)],
  ['the network is lost', 'network_offline', ({ manager }) => manager.setNetworkOnline(false)],
  ['the version is refused', 'version_unsupported', ({ service }) => service.latest.closes(4406)],
])('a waiting request fails when %s', async (_name, reason, happen) => {
  const context = setUp();
  const failure = context.manager.sendWhenReady('m', REQUEST).catch((error) => error);
  happen(context);
  const error = await failure;
  expect(error).toBeInstanceOf(RelayConnectionError);
  expect(error.message).toBe(`Relay unavailable: ${reason}`);
  expect(context.manager.getClient('m')).toBeNull();
});

it('does not repeat a refused connection until `reconnectNow` is called', async () => {
  const { manager, service, auth } = setUp();
  manager.connectUserEvents();
  service.latest.closes(4001);
  manager.acquire('m');
  manager.connectUserEvents();
  await expect(manager.sendWhenReady('m', REQUEST)).rejects.toThrow('auth_required');
  vi.advanceTimersByTime(600_000);
  expect(service.sockets.length).toBe(1);
  expect(auth.onRequired).toHaveBeenCalledTimes(1);
  expect(manager.reconnectNow()).toBe(true);
  service.latest.ticks();
  expect(service.sockets.length).toBe(2);
  expect(controls(service.latest)).toEqual(['subscribe m']);
});

it('reports several quick reconnections only once, half a second after the last', () => {
  const { manager, service } = setUp();
  const recover = vi.fn();
  manager.setOnReconnect(recover);
  manager.connectUserEvents();
  service.latest.ticks();
  vi.advanceTimersByTime(1000);
  expect(recover).not.toHaveBeenCalled();
  for (let times = 0; times < 3; times++) {
    service.latest.closes(1006);
    manager.reconnectNow();
    service.latest.ticks();
    vi.advanceTimersByTime(300);
  }
  vi.advanceTimersByTime(199);
  expect(recover).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(recover).toHaveBeenCalledTimes(1);
});

it('after a change of network, uses the old socket only for the answers to earlier requests', async () => {
  const { manager, service } = setUp();
  const heard: string[] = [];
  const states: string[] = [];
  manager.setEventHandler((_, { event }) => heard.push(event));
  manager.onUserConnectionStateChange((state) => states.push(state));
  manager.acquire('m');
  const old = service.latest;
  old.ticks();
  const slow = manager.sendWhenReady('m', REQUEST);
  // A phone may report several changes within a second.
  for (let times = 0; times < 3; times += 1) manager.leaveOldNetwork();
  const later = manager.sendWhenReady('m', REQUEST);
  service.latest.ticks();
  await vi.advanceTimersByTimeAsync(0);
  old.says({ type: 'event', event: 'repeated' });
  service.latest.says({ type: 'event', event: 'new' });
  answer(service.latest, 'later');
  answer(old, 'slow');
  expect([await slow, await later]).toMatchObject([{ payload: 'slow' }, { payload: 'later' }]);
  expect([heard, states]).toEqual([
    ['new'],
    ['connecting', 'connected', 'connecting', 'connected'],
  ]);
  expect(service.sockets.filter(({ isClosed }) => !isClosed)).toEqual([service.latest]);
});

test.each<[string, (manager: RelayManager, old: ScriptedSocket) => void]>([
  ['closes', (_, old) => old.closes(1006)],
  ['is closed by a sign-out', (manager) => manager.disconnectAll()],
  ['is closed because the device is offline', (manager) => manager.setNetworkOnline(false)],
])('a request fails when the socket of the old network %s', async (_, happen) => {
  const { manager, service } = setUp();
  manager.connectUserEvents();
  const old = service.latest;
  old.ticks();
  const failure = manager.send('m', REQUEST).catch((error) => error.message);
  manager.leaveOldNetwork();
  happen(manager, old);
  expect(await failure).toBe('Client disconnected');
  await vi.advanceTimersByTimeAsync(5000);
  expect([old.isClosed, service.sockets.length]).toEqual([true, 2]);
});

it('keeps acquired machines and listeners in the background, and opens no socket there', () => {
  const { manager, service } = setUp();
  const states: string[] = [];
  manager.acquire('m');
  manager.onStateChange('m', (state) => states.push(state));
  service.latest.ticks();
  manager.suspend();
  expect([service.latest.isClosed, manager.reconnectNow(), states.at(-1)]).toEqual([
    true,
    false,
    'disconnected',
  ]);
  expect(manager.acquire('n')?.getState()).toBe('disconnected');
  manager.setNetworkOnline(false);
  manager.resume();
  expect([service.sockets.length, manager.getUserConnectivitySnapshot().phase]).toEqual([
    1,
    'offline',
  ]);
  manager.setNetworkOnline(true);
  service.latest.ticks();
  expect([service.sockets.length, controls(service.latest), states.at(-1)]).toEqual([
    2,
    ['subscribe m', 'subscribe n'],
    'connected',
  ]);
});

it('replaces a client that stays in "connecting"', () => {
  const { manager, service } = setUp();
  manager.connectUserEvents();
  service.latest.closes(1006);
  // The clock jumps, as if the system had frozen the app for a minute, and the next socket stays silent.
  vi.setSystemTime(Date.now() + 60_000);
  vi.spyOn(service.environment, 'openSocket').mockImplementationOnce(() => ({
    send() {},
    close() {},
  }));
  vi.advanceTimersByTime(1000);
  expect(manager.getUserConnectionState()).toBe('connecting');
  vi.advanceTimersByTime(12_000);
  expect(manager.reconnectNow('watchdog')).toBe(true);
  service.latest.ticks();
  expect(manager.getUserConnectionState()).toBe('connected');
});

it('opens a socket for each machine if there is no shared one', async () => {
  const { manager, service } = setUp({ isShared: false });
  const heard = vi.fn();
  const machine = manager.acquire('m', heard);
  expect(service.latest.url.pathname).toBe('/relay/m');
  expect(machine?.getState()).toBe('connected');
  const response = manager.sendWhenReady('m', REQUEST);
  const [request] = service.latest.sent;
  if (request?.type !== 'req') throw new Error('No request');
  service.latest.says({ type: 'event', event: 'x' });
  service.latest.says({ type: 'res', id: request.id, ok: true });
  expect(await response).toMatchObject({ ok: true });
  expect(heard).toHaveBeenCalledTimes(1);
  service.latest.closes(1006);
  vi.advanceTimersByTime(1000);
  expect([service.sockets.length, manager.getState('m')]).toEqual([2, 'connected']);
  manager.release('m', heard);
  expect([service.latest.isClosed, vi.getTimerCount()]).toEqual([true, 0]);
});

it('subscribeToMachine moves to a new relay manager, and releases the machine there', () => {
  const [old, next] = [setUp(), setUp()];
  const states: string[] = [];
  const phases: (string | undefined)[] = [];
  const unsubscribe = subscribeRelayConnectivity((snapshot) => phases.push(snapshot?.phase));
  const release = subscribeToMachine('m', { onState: (state) => states.push(state) });
  setRelayManager(old.manager);
  old.manager.acquire('m');
  old.service.latest.ticks();

  setRelayManager(null);
  expect(old.manager.getClient('m')).not.toBeNull();
  expect(controls(old.service.latest)).toEqual(['subscribe m']);
  old.manager.disconnectAll();
  setRelayManager(next.manager);
  next.service.latest.ticks();
  expect([...new Set(states)]).toEqual(['disconnected', 'connecting', 'connected']);
  expect(states.at(-1)).toBe('connected');
  expect([phases.at(0), phases.at(-1)]).toEqual([undefined, 'connected']);

  release();
  unsubscribe();
  expect(controls(next.service.latest)).toEqual(['subscribe m', 'unsubscribe m']);
  expect(getRelayManager()).toBe(next.manager);
});
