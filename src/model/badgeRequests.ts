import { createEventBus } from '@/model/eventBus';

const requests = createEventBus<void>('badgeRequests');

/** Something changed that may move the number on the app's icon. The shell counts anew. */
export const scheduleNativeBadgeSync = (): void => requests.publish();

export const subscribeNativeBadgeRequests = (listener: () => void): (() => void) =>
  requests.subscribe(listener);
