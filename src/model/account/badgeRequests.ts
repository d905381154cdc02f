import { createEventBus } from '@/model/screen/eventBus';

const requests = createEventBus<number | undefined>('badgeRequests');

/**
 * Asks the shell to count anew what the app's icon shows. The shell does so once no further request has
 * come for `delayMs`, or for a short time of its own if that is not given.
 */
export const scheduleNativeBadgeSync = (delayMs?: number): void => requests.publish(delayMs);

export const subscribeNativeBadgeRequests = requests.subscribe;
