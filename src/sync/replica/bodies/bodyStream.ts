import * as read from '@/model/read/fields';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import type { PersonalSyncIdentity } from '@/model/session/sessionSync';
import { echoes } from '@/model/value/echoes';
import type { PersonalBodyDelta } from '@/storage/bodies/bodyRevision';
import type { HighWatermark } from './bodyPlan';

/** What both ends repeat in every frame of a stream, beside its generation. */
interface BodyStreamAddress extends PersonalSyncIdentity {
  appInstallationId: string;
  streamId: string;
}

/**
 * The subscription through which one machine pushes new revisions of its conversations.
 *
 *           connected                  valid answer
 *   down ──────────────▶ subscribing ──────────────▶ subscribed
 *                          ▲     │ no valid answer,      │ error event
 *                    retry │     ▼ error event           │
 *                          waiting ◀─────────────────────┘
 *
 *   any ── disconnected ──▶ down               any ── release ──▶ released
 *
 * Each subscribe takes a new generation, and only deltas of the confirmed one count. What is missed
 * that way, or any other, the high-water marks lead a pull to.
 */
export interface BodyStream {
  address: BodyStreamAddress;
  stage: 'down' | 'subscribing' | 'subscribed' | 'waiting' | 'released';
  /** The one that the machine confirmed last; 0 before that. */
  generation: number;
  /** The generation of the latest subscribe. */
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
  /** Report it, and send `retry` in a while. */
  | { type: 'failed'; stage: 'stream_subscribe' | 'stream_event'; error?: unknown }
  | { type: 'apply'; delta: PersonalBodyDelta }
  /** Let go of the machine; first say goodbye if there is a generation to end. */
  | { type: 'letGo'; unsubscribe?: number };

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
      return to({ stage: 'released' }, { type: 'letGo', unsubscribe });
    }
  }
}

const readMark = read.record<HighWatermark>({
  sessionId: read.id,
  bodyRevision: read.needed(read.count),
});

const isHighWatermark = (value: unknown): value is HighWatermark => !!readMark(value);

/** Only what names the batch is looked at here; its content is the store's to accept or refuse. */
function toApply(address: BodyStreamAddress, batch: unknown): BodyStreamEffect[] {
  const { sessionId, fromRevision, toRevision, mutations } = (batch ?? {}) as PersonalBodyDelta;
  if (!isHighWatermark({ sessionId, bodyRevision: toRevision })) return [];
  const { streamId: subscriptionId, appInstallationId: _, ...identity } = address;
  const delta = { ...identity, sessionId, subscriptionId, fromRevision, toRevision, mutations };
  return [{ type: 'apply', delta }];
}
