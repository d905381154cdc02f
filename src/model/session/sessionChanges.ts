import { createEventBus } from '@/model/screen/eventBus';
import type { Session } from '@/model/session/session';

/** A session that was told of anew, with what was listed of it before. */
export interface SessionChange {
  previous: Session | undefined;
  session: Session;
}

const changes = createEventBus<SessionChange>('sessionChanges');

export const publishSessionChange = changes.publish;

export const subscribeSessionChanges = changes.subscribe;
