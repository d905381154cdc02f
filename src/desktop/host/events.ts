import type { DesktopAccountEventType } from '@/desktop/bridge/readAccountSync';
import { createEventBus } from '@/model/screen/eventBus';
import { useAuthStore } from '@/service/sign-in/authStore';

interface HostEvent {
  revision: number;
  accountId: string | null;
  type: DesktopAccountEventType;
  value: unknown;
}

const events = createEventBus<HostEvent>('desktopHost');

/**
 * The revision of the last event. Snapshots contain this number too. It may start at 1 with each page,
 * because the page's window starts anew as well.
 */
let revision = 1;

export const hostRevision = (): number => revision;

export const signedInId = (): string | null => useAuthStore.getState().user?.id ?? null;

export const subscribeHostEvents = events.subscribe;

export function emitHostEvent(type: DesktopAccountEventType, value: unknown): void {
  revision += 1;
  events.publish({ revision, accountId: signedInId(), type, value });
}
