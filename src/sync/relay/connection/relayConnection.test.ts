import { describe, expect, it, test } from 'vitest';
import {
  initialRelayConnection,
  type RelayConnection,
  type RelayConnectionEvent,
  type RelayStage,
  stepRelayConnection,
} from '@/sync/relay/connection/relayConnection';

const moment = { now: 1000, random: 0.5 };

const play = (events: RelayConnectionEvent[], from = initialRelayConnection): RelayConnection =>
  events.reduce((state, event) => stepRelayConnection(state, event, moment).connection, from);

const CONNECT: RelayConnectionEvent = { type: 'connect' };
const TICK: RelayConnectionEvent = { type: 'tick', from: 'service' };
const closed = (code: number): RelayConnectionEvent => ({ type: 'closed', code, reason: '' });

const STAGES: Record<RelayStage, RelayConnection> = {
  idle: initialRelayConnection,
  connecting: play([CONNECT]),
  connected: play([CONNECT, TICK]),
  waiting: play([CONNECT, closed(1006)]),
  blocked: play([CONNECT, closed(4406)]),
  offline: play([CONNECT, { type: 'network', online: false }]),
  disposed: play([CONNECT, { type: 'disconnect' }]),
};

describe('each event in each stage', () => {
  const stay = {};
  const events: [string, RelayConnectionEvent, Partial<Record<RelayStage, RelayStage>>][] = [
    ['connect', CONNECT, { idle: 'connecting', waiting: 'connecting', blocked: 'connecting' }],
    [
      'reconnect',
      { type: 'reconnect', reason: 'manual' },
      { idle: 'connecting', waiting: 'connecting', blocked: 'connecting', disposed: 'connecting' },
    ],
    [
      'disconnect',
      { type: 'disconnect' },
      {
        idle: 'disposed',
        connecting: 'disposed',
        connected: 'disposed',
        waiting: 'disposed',
        blocked: 'disposed',
        offline: 'disposed',
      },
    ],
    [
      'network lost',
      { type: 'network', online: false },
      {
        idle: 'offline',
        connecting: 'offline',
        connected: 'offline',
        waiting: 'offline',
        blocked: 'offline',
      },
    ],
    ['network back', { type: 'network', online: true }, { offline: 'connecting' }],
    ['subscribe', { type: 'subscribe', machineId: 'm' }, stay],
    ['unsubscribe', { type: 'unsubscribe', machineId: 'm' }, stay],
    ['tick of the service', TICK, { connecting: 'connected' }],
    ['tick of a machine', { type: 'tick', from: 'machine' }, stay],
    ['broken', closed(1006), { connecting: 'waiting', connected: 'waiting' }],
    ['machine unavailable', closed(4004), { connecting: 'waiting', connected: 'waiting' }],
    ['token refused', closed(4001), { connecting: 'blocked', connected: 'blocked' }],
    ['version refused', closed(4406), { connecting: 'blocked', connected: 'blocked' }],
    ['deadline', { type: 'deadline' }, { connecting: 'waiting' }],
    ['heartbeat missed', { type: 'heartbeatMissed' }, { connected: 'waiting' }],
    [
      'not created',
      { type: 'notCreated', connectionId: STAGES.connecting.snapshot.connectionId ?? '' },
      { connecting: 'waiting' },
    ],
  ];

  test.each(events)('%s', (_name, event, changes) => {
    const stages = Object.keys(STAGES) as RelayStage[];
    const next = stages.map((stage) => [stage, play([event], STAGES[stage]).stage]);
    expect(next).toEqual(stages.map((stage) => [stage, changes[stage] ?? stage]));
  });
});

it('ignores events that arrive too late', () => {
  const late: RelayConnectionEvent[] = [
    TICK,
    closed(1006),
    { type: 'deadline' },
    { type: 'heartbeatMissed' },
    { type: 'notCreated', connectionId: 'relay_1000_earlier' },
  ];
  for (const stage of ['idle', 'waiting', 'blocked', 'offline', 'disposed'] as const) {
    for (const event of late) {
      expect(stepRelayConnection(STAGES[stage], event, moment)).toEqual({
        connection: STAGES[stage],
        effects: [],
      });
    }
  }
});
