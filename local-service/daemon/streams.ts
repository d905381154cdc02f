import type { PersonalSyncIdentity } from '@/model/session/sessionSync';
import type { BodyChange } from './conversation';

/** The client connection that has sent a request. */
export interface Caller {
  accountId: string;
  sendEvent(event: string, payload: Record<string, unknown>): void;
}

export interface StreamRequest {
  streamId: string;
  appInstallationId: string;
  /** The number of the subscribe request. A client that subscribes again uses a greater one. */
  generation: number;
}

interface Stream extends StreamRequest {
  caller: Caller;
}

/** The clients that get every new revision as soon as it is written. */
export class BodyStreams {
  private readonly streams = new Map<string, Stream>();

  /** A request that arrives after a newer one changes nothing. */
  open({ streamId, appInstallationId, generation }: StreamRequest, caller: Caller): void {
    if ((this.streams.get(streamId)?.generation ?? 0) > generation) return;
    this.streams.set(streamId, { streamId, appInstallationId, generation, caller });
  }

  /**
   * Closes a stream, unless the client has subscribed again since: a late request for an earlier generation
   * must not close the current stream.
   */
  close({ streamId, generation }: StreamRequest): void {
    if (this.streams.get(streamId)?.generation === generation) this.streams.delete(streamId);
  }

  closeAll(caller?: Caller): void {
    for (const [streamId, stream] of this.streams) {
      if (!caller || stream.caller === caller) this.streams.delete(streamId);
    }
  }

  /** Tells all clients that their streams have failed, and ends the streams. */
  fail(): void {
    for (const { caller, streamId } of this.streams.values()) {
      caller.sendEvent('session.body.replica.error', { streamId });
    }
    this.streams.clear();
  }

  /** `overrides` replace fields of the event. */
  send(
    identity: PersonalSyncIdentity,
    session: { id: string; userId: string },
    changes: BodyChange[],
    overrides: Record<string, unknown> = {},
  ): void {
    const [first] = changes;
    const last = changes.at(-1);
    if (!first || !last) return;
    for (const { caller, streamId, appInstallationId, generation } of this.streams.values()) {
      if (caller.accountId !== session.userId) continue;
      const batch = {
        sessionId: session.id,
        fromRevision: first.revision - 1,
        toRevision: last.revision,
        mutations: toMutations(identity, session.id, streamId, changes),
      };
      caller.sendEvent('session.body.replica.delta', {
        streamId,
        appInstallationId,
        generation,
        ...identity,
        batches: [batch],
        ...overrides,
      });
    }
  }
}

/** Changes in the form in which they are sent, in a stream or in a page of history. */
export function toMutations(
  identity: PersonalSyncIdentity,
  sessionId: string,
  subscriptionId: string,
  changes: BodyChange[],
) {
  return changes.map((change) => ({ sessionId, subscriptionId, ...identity, ...change }));
}
