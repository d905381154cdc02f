import { expect, it } from 'vitest';
import { personalSyncIdentity } from '@/model/session/sessionSync';
import { type BodyStream, type BodyStreamEvent, stepBodyStream } from './bodyStream';

const address = { ...personalSyncIdentity('daemon'), appInstallationId: 'app', streamId: 'stream' };
const STAGES = ['down', 'subscribing', 'subscribed', 'waiting', 'released'] as const;

const answer = (wrong: object = {}, generation = 8): BodyStreamEvent => {
  const payload = { ...address, generation, highWatermarks: [], ...wrong };
  return { type: 'answered', generation, response: { type: 'res', id: '1', ok: true, payload } };
};
const delta = (wrong: object = {}): BodyStreamEvent => {
  const batches = [null, { sessionId: 's', fromRevision: 0, toRevision: 1, mutations: [] }];
  return { type: 'delta', payload: { ...address, generation: 7, batches, ...wrong } };
};

/**
 * Sends the event to a stream in each stage, and returns the next stage with the effects. Leaves out the stages
 * in which nothing happens. The machine has confirmed generation 7, and generation 8 was requested.
 */
function outcomes(event: BodyStreamEvent) {
  const moved = STAGES.map((stage) => {
    const before: BodyStream = { address, stage, generation: 7, asked: 8 };
    const { stream, effects } = stepBodyStream(before, event, () => 9);
    const done = effects.map((effect) =>
      Object.values(effect)
        .filter((value) => typeof value === 'string' || typeof value === 'number')
        .join(' '),
    );
    return [stage, [stream.stage, ...done].join(', ')];
  });
  return Object.fromEntries(moved.filter(([stage, outcome]) => stage !== outcome));
}

const SUBSCRIBE_FAILS = { subscribing: 'waiting, failed stream_subscribe' };
const STREAM_FAILS = 'waiting, failed stream_event';
const LETS_GO = 'released, releaseMachine';

it.each<[string, BodyStreamEvent, Partial<Record<BodyStream['stage'], string>>]>([
  ['a connection', { type: 'connected' }, { down: 'subscribing, subscribe 9' }],
  ['a retry', { type: 'retry' }, { waiting: 'subscribing, subscribe 9' }],
  [
    'a lost connection',
    { type: 'disconnected' },
    { subscribing: 'down', subscribed: 'down', waiting: 'down' },
  ],
  ['an answer', answer(), { subscribing: 'subscribed, subscribed' }],
  ['the answer to an earlier subscribe', answer({}, 6), {}],
  ['an answer of another daemon', answer({ daemonInstallationId: 'other' }), SUBSCRIBE_FAILS],
  ['an answer for another generation', answer({ generation: 7 }), SUBSCRIBE_FAILS],
  ['an unreadable mark', answer({ highWatermarks: [{ sessionId: 's' }] }), SUBSCRIBE_FAILS],
  ['no answer', { type: 'unanswered', generation: 8, error: null }, SUBSCRIBE_FAILS],
  [
    'an error event',
    { type: 'errorEvent' },
    { subscribing: STREAM_FAILS, subscribed: STREAM_FAILS, waiting: STREAM_FAILS },
  ],
  [
    'a delta',
    delta(),
    {
      down: 'down, apply',
      subscribing: 'subscribing, apply',
      subscribed: 'subscribed, apply',
      waiting: 'waiting, apply',
    },
  ],
  ['a delta of an earlier generation', delta({ generation: 6 }), {}],
  ['a delta of a generation not yet confirmed', delta({ generation: 8 }), {}],
  ['a delta of another daemon', delta({ daemonInstallationId: 'other' }), {}],
  ['a delta for another installation of the app', delta({ appInstallationId: 'other' }), {}],
  [
    'its release',
    { type: 'release' },
    { down: LETS_GO, subscribing: LETS_GO, subscribed: `${LETS_GO} 7`, waiting: LETS_GO },
  ],
])('handles %s in each stage', (_name, event, expected) => {
  expect(outcomes(event)).toEqual(expected);
});
