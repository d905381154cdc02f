import type { OpenCallNotification } from './types';

/** A browser itself shows which page uses the microphone. */
export const openCallNotification: OpenCallNotification = () => ({ update() {}, close() {} });
