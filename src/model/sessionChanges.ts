import { createEventBus } from '@/model/eventBus';
import type { Session } from '@/model/session';

/** A session that was told of anew, with what was listed of it before. */
export interface SessionChange {
  previous: Session | undefined;
  session: Session;
}

const changes = createEventBus<SessionChange>('sessionChanges');

export const publishSessionChange = changes.publish;

export const subscribeSessionChanges = changes.subscribe;
