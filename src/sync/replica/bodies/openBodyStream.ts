import type { RelayEventFrame } from '@/model/relay/relayFrame';
import { incrementRuntimeMetric } from '@/model/session/runtimeMetrics';
import { personalSyncIdentity } from '@/model/session/sessionSync';
import type { PersonalBodyDelta } from '@/storage/bodies/bodyRevision';
import type { RelayManager } from '@/sync/relay/relayManager';
import { subscribeToMachine } from '@/sync/relay/subscribeToMachine';
import type { HighWatermark } from './bodyPlan';
import {
  type BodyStream,
  type BodyStreamEffect,
  type BodyStreamEvent,
  stepBodyStream,
} from './bodyStream';
import type { ServingMachine } from './machineCapabilities';
import { reportPersonalBodyReplicaFailure } from './reportFailure';

export interface BodyStreamOptions {
  appInstallationId: string;
  getRelayManager(): RelayManager | null;
  /** Called when the machine is about to be asked for its newest revisions. */
  onSubscribe(): void;
  onSubscribed(marks: HighWatermark[]): void;
  onDelta(delta: PersonalBodyDelta): void;
}

export interface OpenBodyStream {
  readonly daemonInstallationId: string;
  /** Whether the machine names each new revision as soon as it is written. */
  isSubscribed(): boolean;
  /** If the stream is waiting for its next attempt, subscribes at once. */
  retry(): void;
  release(): void;
}

const SUBSCRIBE_WAIT_MS = 30_000;
const UNSUBSCRIBE_WAIT_MS = 1500;
const RETRY_MS = 5000;

let lastGeneration = 0;

/**
 * Returns a number that is higher than all earlier generations. It is at least the current time, so that it is
 * also higher than those before a restart of the app.
 */
export function nextPersonalBodyReplicaGeneration(current: number): number {
  lastGeneration = Math.max(lastGeneration + 1, current + 1, Date.now());
  return lastGeneration;
}

/** Opens the stream of one machine. `stepBodyStream` decides what to do, and this function does it. */
export function openBodyStream(
  { id: machineId, daemonInstallationId }: ServingMachine,
  options: BodyStreamOptions,
): OpenBodyStream {
  const { appInstallationId } = options;
  const streamId = `body_${appInstallationId}_${machineId}`;
  const address = { ...personalSyncIdentity(daemonInstallationId), appInstallationId, streamId };
  let stream: BodyStream = { address, stage: 'down', generation: 0, asked: 0 };
  // Subscribes again after a failure.
  let retryTimer: ReturnType<typeof setTimeout> | undefined;

  function dispatch(event: BodyStreamEvent): void {
    const step = stepBodyStream(stream, event, nextPersonalBodyReplicaGeneration);
    stream = step.stream;
    if (stream.stage !== 'waiting') clearTimeout(retryTimer);
    for (const effect of step.effects) void perform(effect);
  }

  async function ask(method: string, generation: number, waitMs: number) {
    const relay = options.getRelayManager();
    if (!relay) throw new Error('machine_offline');
    const params = { ...address, generation };
    return relay.send(machineId, { type: 'req', method, params }, waitMs);
  }

  function perform(effect: BodyStreamEffect): unknown {
    switch (effect.type) {
      case 'subscribe': {
        const { generation } = effect;
        options.onSubscribe();
        return ask('session.body.replica.subscribe', generation, SUBSCRIBE_WAIT_MS).then(
          (response) => dispatch({ type: 'answered', generation, response }),
          (error) => dispatch({ type: 'unanswered', generation, error }),
        );
      }
      case 'subscribed':
        incrementRuntimeMetric('personal_body_replica.stream_subscribed');
        return options.onSubscribed(effect.marks);
      case 'failed':
        incrementRuntimeMetric('personal_body_replica.stream_failed');
        clearTimeout(retryTimer);
        retryTimer = setTimeout(() => dispatch({ type: 'retry' }), RETRY_MS);
        return reportPersonalBodyReplicaFailure(effect.stage, { machineId, error: effect.error });
      case 'apply':
        return options.onDelta(effect.delta);
      case 'releaseMachine': {
        // A sign-out removes the relay manager and closes its socket. The stream ends with the socket, so it doesn't
        // matter then whether the machine has answered.
        const relay = options.getRelayManager();
        if (effect.unsubscribe === undefined || !relay) return releaseMachine();
        return ask('session.body.replica.unsubscribe', effect.unsubscribe, UNSUBSCRIBE_WAIT_MS)
          .catch((error) => {
            if (options.getRelayManager() !== relay) return;
            reportPersonalBodyReplicaFailure('stream_unsubscribe', { machineId, error });
          })
          .finally(releaseMachine);
      }
    }
  }

  function onEvent({ event, payload }: RelayEventFrame): void {
    if (event === 'session.body.replica.delta') dispatch({ type: 'delta', payload });
    else if (event === 'session.body.replica.error') dispatch({ type: 'errorEvent' });
  }

  const releaseMachine = subscribeToMachine(machineId, {
    getManager: options.getRelayManager,
    onState: (state) => dispatch({ type: state === 'connected' ? 'connected' : 'disconnected' }),
    onEvent,
  });

  return {
    daemonInstallationId,
    isSubscribed: () => stream.stage === 'subscribed',
    retry: () => dispatch({ type: 'retry' }),
    release: () => dispatch({ type: 'release' }),
  };
}
