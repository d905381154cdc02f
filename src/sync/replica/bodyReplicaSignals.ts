import { createEventBus } from '@/model/eventBus';

const targetChanges = createEventBus<void>('bodyReplicaTargets');

/** Session records were stored whose conversations may have moved on; the replica looks at them. */
export const publishPersonalBodyReplicaTargetChange = (): void => targetChanges.publish();

export const subscribePersonalBodyReplicaTargetChange = (listener: () => void): (() => void) =>
  targetChanges.subscribe(listener);
