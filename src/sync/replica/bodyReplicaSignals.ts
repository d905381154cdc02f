import type { Machine } from '@/model/machine/machine';
import { createEventBus } from '@/model/screen/eventBus';
import type { Session, SessionActivity } from '@/model/session/session';

const targetChanges = createEventBus<void>('bodyReplicaTargets');

/**
 * Call this when sessions were stored. Their conversations may have new revisions, which are then fetched.
 */
export const publishPersonalBodyReplicaTargetChange = (): void => targetChanges.publish();

export const subscribePersonalBodyReplicaTargetChange = (listener: () => void): (() => void) =>
  targetChanges.subscribe(listener);

/**
 * Whether an agent's run has just ended in the chat on screen (`presented`). The last message should then be
 * fetched, because the stream may not have sent it.
 */
export const shouldRecoverVisibleBodyAfterRun = (
  previous: SessionActivity | null | undefined,
  activity: SessionActivity | null | undefined,
  presented: boolean,
): boolean => presented && !!previous && !activity;

/**
 * A text that changes only with the values that the replica depends on, and not with names, times or the
 * order.
 */
export const buildPersonalBodyReplicaMachineSignal = (machines: readonly Machine[]): string =>
  signalOf(machines, (machine) => [
    machine.id,
    machine.online ? 1 : 0,
    machine.daemonInstallationId,
    machine.sessionSyncProtocolVersion,
    machine.sessionSyncDataEpoch,
    [...(machine.sessionSyncCapabilities ?? [])].sort().join('\u0003'),
  ]);

/** The replica doesn't compare sessions. It follows `publishPersonalBodyReplicaTargetChange`. */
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
