import { afterEach, beforeEach, expect, it, test, vi } from 'vitest';
import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';
import { MultiplexRelayClient } from '@/sync/relay/connection/relayClient';
import { scriptedSockets } from '@/sync/relay/connection/testing/scriptedSockets';

const START = 1_700_000_000_000;

beforeEach(() => {
  vi.useFakeTimers({ now: START });
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp() {
  const service = scriptedSockets();
  const news: string[] = [];
  const snapshots: RelayConnectivitySnapshot[] = [];
  const client = new MultiplexRelayClient(
    {
      url: 'wss://relay.example/relay/client?syncProtocol=2',
      token: 'a b&c',
      onEvent: (machineId, frame) => news.push(`${machineId} ${frame.event}`),
      onUserEvent: (frame) => news.push(frame.event),
      onConnected: () => news.push('connected'),
      onDisconnected: () => news.push('disconnected'),
      onUnavailable: () => news.push('unavailable'),
      onConnectivityChange: (snapshot) => snapshots.push(snapshot),
      onConnectivityEvent: ({ name }) => news.push(name),
    },
    service.environment,
  );
  return { client, service, news, snapshots };
}

const subscribed = (machineId: string) => ({ type: 'relay.subscribe', machineId });
const event = (name: string) => ({ type: 'event', event: name });

it('counts as connected after the first tick, and then subscribes to each machine once', () => {
  const { client, service, news } = setUp();
  client.subscribe('m1');
  client.subscribe('m2');
  client.connect();
  client.connect();
  service.latest.says(event('session.update'));
  service.latest.says({ type: 'relay', machineId: 'm1', frame: event('tick') });
  expect([client.getState(), service.sockets.length, service.latest.sent]).toEqual([
    'connecting',
    1,
    [],
  ]);

  vi.advanceTimersByTime(40);
  service.latest.ticks();
  service.latest.ticks();
  service.latest.says(event('session.update'));
  service.latest.says({ type: 'relay', machineId: 'm1', frame: event('chat.delta') });
  expect(service.latest.sent).toEqual([subscribed('m1'), subscribed('m2')]);
  expect(news).toEqual([
    'relay_connect_started',
    'relay_connected',
    'connected',
    'session.update',
    'm1 chat.delta',
  ]);
});

it('each attempt has another connection id at the end of its address', () => {
  const { client, service } = setUp();
  client.connect();
  const first = service.latest.url;
  service.latest.closes(1006);
  vi.advanceTimersByTime(1000);
  const second = service.latest.url;
  expect([...first.searchParams.keys()]).toEqual(['syncProtocol', 'token', 'connectionId']);
  expect(first.searchParams.get('token')).toBe('a b&c');
  expect(first.searchParams.get('connectionId')).toMatch(/^relay_1700000000000_[0-9a-z]{8}$/);
  expect(second.searchParams.get('connectionId')).toBe(
    client.getConnectivitySnapshot().connectionId,
  );
  expect(second.href).not.toBe(first.href);
});

test.each([
  ['closes', 1006, 0],
  ['calls the machine unavailable', 4004, 0],
  ['stays silent', 0, 10_000],
])('waits longer before each new attempt while the service %s', (_name, code, patience) => {
  const { client, service } = setUp();
  client.connect();
  const waits: number[] = [];
  for (let failures = 0; failures < 7; failures++) {
    if (code) service.latest.closes(code);
    else vi.advanceTimersByTime(patience);
    const { nextRetryAt, retryAttempt } = client.getConnectivitySnapshot();
    expect(retryAttempt).toBe(failures + 1);
    waits.push(((nextRetryAt ?? 0) - Date.now()) / 1000);
    const attempts = service.sockets.length;
    vi.advanceTimersToNextTimer();
    expect(service.sockets.length).toBe(attempts + 1);
  }
  expect(waits).toEqual([1, 2, 4, 8, 16, 30, 30]);

  service.latest.ticks();
  service.latest.closes(code || 1006);
  expect(client.getConnectivitySnapshot().nextRetryAt).toBe(Date.now() + 1000);
});

test.each([
  [4406, '', 'version_unsupported'],
  [4001, '', 'auth_required'],
  [4999, 'please upgrade', 'version_unsupported'],
])('makes no new attempt after a close with %i "%s"', (code, text, reason) => {
  const { client, service, news } = setUp();
  client.connect();
  service.latest.ticks();
  service.latest.closes(code, text);
  vi.advanceTimersByTime(600_000);
  expect(service.sockets.length).toBe(1);
  expect(news.at(-1)).toBe('relay_recovery_failed');
  expect(client.getConnectivitySnapshot()).toMatchObject({
    phase: 'blocked',
    reason,
    closeCode: code,
    closeReason: text || null,
    retryable: false,
    disconnectedAt: START,
  });
});

it('reconnects after 45 s without a tick, even if the old socket never reports its close', () => {
  const { client, service, news } = setUp();
  client.connect();
  service.latest.ticks();
  vi.advanceTimersByTime(30_000);
  service.latest.says({ type: 'relay', machineId: 'm1', frame: event('tick') });
  vi.advanceTimersByTime(30_000);
  service.latest.says(event('session.update'));
  vi.advanceTimersByTime(14_999);
  expect(client.getState()).toBe('connected');
  vi.advanceTimersByTime(1001);
  expect(service.sockets.map((socket) => socket.isClosed)).toEqual([true, false]);
  service.latest.ticks();
  expect(news.at(-2)).toBe('relay_recovery_succeeded');
});

it('tries again after a second if the socket cannot be created', () => {
  const { client, service } = setUp();
  service.script.refusesToOpen = true;
  client.connect();
  expect(client.getConnectivitySnapshot()).toMatchObject({
    phase: 'recovering',
    closeReason: 'websocket_constructor_failed',
    nextRetryAt: START + 1000,
  });
  service.script.refusesToOpen = false;
  vi.advanceTimersByTime(1000);
  service.latest.ticks();
  expect(client.getState()).toBe('connected');
});

it('matches answers by machine and request, and fails requests that stay unanswered', async () => {
  const { client, service } = setUp();
  const request = { type: 'req', method: 'chat.status' } as const;
  await expect(client.send('m1', request)).rejects.toThrow('Not connected');
  client.connect();
  service.latest.ticks();
  const answered = client.send('m1', request);
  const unanswered = client.send('m1', request);
  const ids = service.latest.sent.map(
    (frame) => 'frame' in frame && frame.frame.type === 'req' && frame.frame.id,
  );
  const refusal = { type: 'res', id: ids[0], ok: false, error: 'busy' };
  service.latest.says({ type: 'relay', machineId: 'm2', frame: { ...refusal, ok: true } });
  service.latest.says({ type: 'relay', machineId: 'm1', frame: refusal });
  expect(await answered).toEqual(refusal);

  const failure = expect(unanswered).rejects.toThrow(`Request ${ids[1]} timed out`);
  vi.advanceTimersByTime(30_000);
  await failure;
  const cut = expect(client.send('m1', request)).rejects.toThrow('Client disconnected');
  service.latest.closes(1006);
  await cut;
});

it('an answer with an error is a refusal, and an answer without `ok` is ignored', async () => {
  const { client, service } = setUp();
  client.connect();
  service.latest.ticks();
  const answered = client.send('m1', { type: 'req', method: 'chat.status' });
  const [id] = service.latest.sent.map(
    (frame) => 'frame' in frame && frame.frame.type === 'req' && frame.frame.id,
  );
  for (const answer of [{}, { error: 'Unknown method' }]) {
    service.latest.says({ type: 'relay', machineId: 'm1', frame: { type: 'res', id, ...answer } });
  }
  vi.advanceTimersByTime(30_000);
  expect(await answered).toMatchObject({ ok: false, error: 'Unknown method' });
});

it('does nothing while the device is offline, and connects at once when it is online', () => {
  const { client, service, news } = setUp();
  client.connect();
  service.latest.closes(1006);
  client.setNetworkOnline(false);
  expect(vi.getTimerCount()).toBe(0);
  expect([client.reconnectNow(), client.getConnectivitySnapshot().phase]).toEqual([
    false,
    'offline',
  ]);
  news.length = 0;
  client.setNetworkOnline(true);
  expect(news).toEqual(['relay_manual_retry', 'relay_connect_started']);
  service.latest.closes(1006);
  expect(client.getConnectivitySnapshot().nextRetryAt).toBe(START + 1000);
});

it('stays disconnected after `disconnect`, until `reconnectNow` is called', () => {
  const { client, service, snapshots } = setUp();
  client.connect();
  service.latest.ticks();
  const heard = snapshots.length;
  client.disconnect();
  client.connect();
  expect([vi.getTimerCount(), service.latest.isClosed, snapshots.length]).toEqual([0, true, heard]);
  expect(client.reconnectNow()).toBe(true);
  expect(client.getState()).toBe('connecting');
});

it('handles calls in the right order if a listener calls the client', () => {
  const service = scriptedSockets();
  const phases: string[] = [];
  const client: MultiplexRelayClient = new MultiplexRelayClient(
    {
      url: 'wss://relay.example/relay/client',
      token: 't',
      onConnectivityChange({ phase }) {
        phases.push(phase);
        if (phase === 'connected') client.subscribe('late');
        if (phase === 'recovering') client.connect();
      },
    },
    service.environment,
  );
  client.subscribe('early');
  client.connect();
  service.latest.ticks();
  expect(service.latest.sent).toEqual([subscribed('early'), subscribed('late')]);
  service.latest.closes(1006);
  expect(phases).toEqual(['connecting', 'connected', 'recovering', 'recovering', 'connecting']);
  expect(service.sockets.length).toBe(2);
  vi.advanceTimersByTime(5000);
  expect(client.getState()).toBe('connecting');
});
