import { createEventBus } from '@/model/screen/eventBus';

const requests = createEventBus<number | undefined>('badgeRequests');

/**
 * Asks the shell to update the unread count on the app's icon. The shell waits until no further request has
 * come for `delayMs`, or for its default time.
 */
export const scheduleNativeBadgeSync = (delayMs?: number): void => requests.publish(delayMs);

export const subscribeNativeBadgeRequests = requests.subscribe;
