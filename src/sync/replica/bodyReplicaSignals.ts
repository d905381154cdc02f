import type { Machine } from '@/model/machine/machine';
import { createEventBus } from '@/model/screen/eventBus';
import type { Session, SessionActivity } from '@/model/session/session';

const targetChanges = createEventBus<void>('bodyReplicaTargets');

/** Session records were stored whose conversations may have moved on; the replica looks at them. */
export const publishPersonalBodyReplicaTargetChange = (): void => targetChanges.publish();

export const subscribePersonalBodyReplicaTargetChange = (listener: () => void): (() => void) =>
  targetChanges.subscribe(listener);

/** A run of the chat on screen has just ended: its last words may not have been streamed. */
export const shouldRecoverVisibleBodyAfterRun = (
  previous: SessionActivity | null | undefined,
  activity: SessionActivity | null | undefined,
  presented: boolean,
): boolean => presented && !!previous && !activity;

/** Differs only when something changed that the replicas go by: not a name, a time or the order. */
export const buildPersonalBodyReplicaMachineSignal = (machines: readonly Machine[]): string =>
  signalOf(machines, (machine) => [
    machine.id,
    machine.online ? 1 : 0,
    machine.daemonInstallationId,
    machine.sessionSyncProtocolVersion,
    machine.sessionSyncDataEpoch,
    [...(machine.sessionSyncCapabilities ?? [])].sort().join('\u0003'),
  ]);

export const buildPersonalBodyReplicaSessionSignal = (sessions: readonly Session[]): string =>
  signalOf(sessions, (session) => [
    session.id,
    session.machineId,
    session.bodyStorageMode,
    session.localReady === true ? 1 : 0,
    session.bodyRevision ?? 0,
    session.dataEpoch,
    session.deletionRevision ?? 0,
    session.deletedAt,
  ]);

function signalOf<Item>(items: readonly Item[], valuesOf: (item: Item) => unknown[]): string {
  return items
    .map((item) => valuesOf(item).join('\u0001'))
    .sort()
    .join('\u0002');
}
