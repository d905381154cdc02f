import { createEventBus } from '@/model/screen/eventBus';
import type { Session } from '@/model/session/session';

/** A newly reported session, and the record that the list had before. */
export interface SessionChange {
  previous: Session | undefined;
  session: Session;
}

const changes = createEventBus<SessionChange>('sessionChanges');

export const publishSessionChange = changes.publish;

export const subscribeSessionChanges = changes.subscribe;
