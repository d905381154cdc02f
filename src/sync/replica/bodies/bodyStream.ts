import * as read from '@/model/read/fields';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import type { PersonalSyncIdentity } from '@/model/session/sessionSync';
import { echoes } from '@/model/value/echoes';
import type { PersonalBodyDelta } from '@/storage/bodies/bodyRevision';
import type { HighWatermark } from './bodyPlan';

/** Identifies a stream in each of its frames, together with the generation. */
interface BodyStreamAddress extends PersonalSyncIdentity {
  appInstallationId: string;
  streamId: string;
}

/**
 * The states of a stream: the subscription through which a machine sends new revisions of its conversations.
 *
 *           connected                  valid answer
 *   down ──────────────▶ subscribing ──────────────▶ subscribed
 *                          ▲     │ no valid answer,      │ error event
 *                    retry │     ▼ error event           │
 *                          waiting ◀─────────────────────┘
 *
 *   any ── disconnected ──▶ down               any ── release ──▶ released
 *
 * Each subscribe request has a new number, its generation. The machine sends new revisions in _deltas_. A delta
 * is accepted only if it has the generation that the machine has last confirmed. The answer to the request names
 * the newest revision of each conversation, its high-water mark, so that missing revisions can be fetched.
 */
export interface BodyStream {
  address: BodyStreamAddress;
  stage: 'down' | 'subscribing' | 'subscribed' | 'waiting' | 'released';
  /** The generation that the machine has last confirmed; 0 if none yet. */
  generation: number;
  /** The generation of the latest subscribe request. */
  asked: number;
}

export type BodyStreamEvent =
  | { type: 'connected' | 'disconnected' | 'retry' | 'errorEvent' | 'release' }
  | { type: 'answered'; generation: number; response: RelayResponseFrame }
  | { type: 'unanswered'; generation: number; error: unknown }
  | { type: 'delta'; payload: unknown };

export type BodyStreamEffect =
  | { type: 'subscribe'; generation: number }
  | { type: 'subscribed'; marks: HighWatermark[] }
  /** Report the failure, and send `retry` after a pause. */
  | { type: 'failed'; stage: 'stream_subscribe' | 'stream_event'; error?: unknown }
  | { type: 'apply'; delta: PersonalBodyDelta }
  /** Release the machine. If `unsubscribe` is given, first end the stream with this generation. */
  | { type: 'releaseMachine'; unsubscribe?: number };

export interface BodyStreamStep {
  stream: BodyStream;
  effects: BodyStreamEffect[];
}

export function stepBodyStream(
  stream: BodyStream,
  event: BodyStreamEvent,
  nextGeneration: (current: number) => number,
): BodyStreamStep {
  const { address, stage, generation } = stream;
  const to = (change: Partial<BodyStream>, ...effects: BodyStreamEffect[]) => ({
    stream: { ...stream, ...change },
    effects,
  });
  const subscribe = () => {
    const asked = nextGeneration(generation);
    return to({ stage: 'subscribing', asked }, { type: 'subscribe', generation: asked });
  };
  const subscribeFailed = (error: unknown) =>
    to({ stage: 'waiting' }, { type: 'failed', stage: 'stream_subscribe', error });
  const unchanged = { stream, effects: [] };
  if (stage === 'released') return unchanged;

  switch (event.type) {
    case 'connected':
      return stage === 'down' ? subscribe() : unchanged;

    case 'retry':
      return stage === 'waiting' ? subscribe() : unchanged;

    case 'disconnected':
      return to({ stage: 'down' });

    case 'answered':
    case 'unanswered': {
      if (stage !== 'subscribing' || event.generation !== stream.asked) return unchanged;
      if (event.type === 'unanswered') return subscribeFailed(event.error);
      const { ok, error, payload } = event.response;
      if (!ok) return subscribeFailed(new Error(error || 'body_replica_subscribe_failed'));
      const marks = echoes(payload, { ...address, generation: stream.asked })
        ? payload.highWatermarks
        : null;
      if (!Array.isArray(marks) || !marks.every(isHighWatermark)) {
        return subscribeFailed(new Error('invalid_body_replica_subscribe_response'));
      }
      return to({ stage: 'subscribed', generation: stream.asked }, { type: 'subscribed', marks });
    }

    case 'errorEvent':
      if (stage === 'down') return unchanged;
      return to({ stage: 'waiting' }, { type: 'failed', stage: 'stream_event' });

    case 'delta': {
      const { payload } = event;
      if (!echoes(payload, { ...address, generation }) || !Array.isArray(payload.batches)) {
        return unchanged;
      }
      const effects = payload.batches.flatMap((batch) => toApply(address, batch));
      return { stream, effects };
    }

    case 'release': {
      const unsubscribe = stage === 'subscribed' ? generation : undefined;
      return to({ stage: 'released' }, { type: 'releaseMachine', unsubscribe });
    }
  }
}

const readMark = read.record<HighWatermark>({
  sessionId: read.id,
  bodyRevision: read.needed(read.count),
});

const isHighWatermark = (value: unknown): value is HighWatermark => !!readMark(value);

/** Checks only the session and the revision of a batch. The store checks its content. */
function toApply(address: BodyStreamAddress, batch: unknown): BodyStreamEffect[] {
  const { sessionId, fromRevision, toRevision, mutations } = (batch ?? {}) as PersonalBodyDelta;
  if (!isHighWatermark({ sessionId, bodyRevision: toRevision })) return [];
  const { streamId: subscriptionId, appInstallationId: _, ...identity } = address;
  const delta = { ...identity, sessionId, subscriptionId, fromRevision, toRevision, mutations };
  return [{ type: 'apply', delta }];
}
