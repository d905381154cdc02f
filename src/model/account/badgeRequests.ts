import { createEventBus } from '@/model/screen/eventBus';

const requests = createEventBus<number | undefined>('badgeRequests');

/**
 * Something changed that may move the number on the app's icon. The shell counts anew once no
 * further request has come for `delayMs`, or for a moment of its own choice.
 */
export const scheduleNativeBadgeSync = (delayMs?: number): void => requests.publish(delayMs);

export const subscribeNativeBadgeRequests = requests.subscribe;
